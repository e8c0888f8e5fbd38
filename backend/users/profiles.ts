import { AUTH } from '../../app/services/endpoints/users'
import { getProfileCounts } from '../community/people'
import { type RouteModule, NOT_POSSIBLE, ok, publicRoute, refuse } from '../core/routes'
import { ACCOUNTS } from './accounts'
import { getUserPoints } from './points'

/** Routes that return the profile of a user, with numbers from other modules such as followers and points. */
export const profiles: RouteModule = ({ api, store }) => {
  const accounts = store.open(ACCOUNTS)

  api.get(AUTH.USER_INFO, ({ user }) =>
    ok({ ...user, ...getProfileCounts(store, user.id), point: getUserPoints(store, user.id).balance }),
  )

  /** Returns the public part of a profile. */
  api.get(AUTH.USER_BASIC_INFO, publicRoute, ({ input }) => {
    const account = accounts.get(input.text('userId')) ?? refuse(NOT_POSSIBLE, '用户不存在')
    const { id, identityId, nickname, avatar, sex, signature } = account
    return ok({ id, identityId, nickname, avatar, sex, signature, ...getProfileCounts(store, id) })
  })
}
