import { PUSH_PATHS } from '../../app/services/endpoints/users'
import { type Area, type Input, ok, open, refuse } from './area'
import { defineTable } from './store'

const LONGEST_ID = 128
/** Phones of one user; the oldest goes. */
const MOST_PHONES = 20

/** An installation that can receive push messages, and who is signed in there. */
export const PUSH_CLIENTS = defineTable<{ id: string; userId: number }>('pushClients')

function clientIn(input: Input) {
  const id = input.text('pushClientid')
  return id && id.length <= LONGEST_ID ? id : refuse(400, '参数 pushClientid 不正确')
}

export const push: Area = ({ api, store }) => {
  const clients = store.open(PUSH_CLIENTS)
  // Earlier versions also kept phones on which nobody was signed in, without an end.
  for (const { id, userId } of clients.all()) if (!userId || id.length > LONGEST_ID) clients.remove(id)

  // Nothing is sent to a phone where nobody is signed in, so nothing has to be known of it.
  api.post(PUSH_PATHS.REGISTER, open, ({ input }) => ok(!!clientIn(input)))

  api.post(PUSH_PATHS.BIND, ({ input, user }) => {
    clients.add({ id: clientIn(input), userId: user.id })
    for (const { id } of clients.where('userId', user.id).slice(0, -MOST_PHONES)) clients.remove(id)
    return ok(true)
  })

  api.post(PUSH_PATHS.UNBIND, ({ input, user }) => {
    const id = input.text('pushClientid')
    if (clients.get(id)?.userId === user.id) clients.remove(id)
    return ok(true)
  })
}
