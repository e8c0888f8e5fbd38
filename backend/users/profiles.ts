import { AUTH } from '../../app/services/endpoints/users'
import { socialNumbersOf } from '../community/people'
import { type Area, NOT_POSSIBLE, ok, open, refuse } from '../core/area'
import { ACCOUNTS } from './accounts'
import { pointsOf } from './points'

/** A user with the numbers that others keep of them. */
export const profiles: Area = ({ api, store }) => {
  const all = store.open(ACCOUNTS)

  api.get(AUTH.USER_INFO, ({ user }) =>
    ok({ ...user, ...socialNumbersOf(store, user.id), point: pointsOf(store, user.id).balance }),
  )

  /** What everybody may know of a user. */
  api.get(AUTH.USER_BASIC_INFO, open, ({ input }) => {
    const account = all.get(input.text('userId')) ?? refuse(NOT_POSSIBLE, '用户不存在')
    const { id, identityId, nickname, avatar, sex, signature } = account
    return ok({ id, identityId, nickname, avatar, sex, signature, ...socialNumbersOf(store, id) })
  })
}
