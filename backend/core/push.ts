import { PUSH_PATHS } from '../../app/services/endpoints/users'
import { type RouteModule, type Input, ok, publicRoute, refuse } from './routes'
import { defineTable } from './store'

/** Maximum length of the id of an installation. */
const MAX_ID_LENGTH = 128
/** Maximum number of phones of one user. A new phone replaces the oldest one. */
const MAX_PHONES = 20

/** Installations of the app that can receive push messages, with the user who is signed in there. */
export const PUSH_CLIENTS = defineTable<{ id: string; userId: number }>('pushClients')

function readPushClientId(input: Input) {
  const id = input.text('pushClientid')
  return id && id.length <= MAX_ID_LENGTH ? id : refuse(400, '参数 pushClientid 不正确')
}

/** Routes with which phones register for push messages. */
export const push: RouteModule = ({ api, store }) => {
  const clients = store.open(PUSH_CLIENTS)
  // Removes records of earlier versions, which also saved phones without a signed-in user, and ids of any length.
  for (const { id, userId } of clients.getAllRecords()) if (!userId || id.length > MAX_ID_LENGTH) clients.remove(id)

  // Saves nothing, because phones receive push messages only while a user is signed in.
  api.post(PUSH_PATHS.REGISTER, publicRoute, ({ input }) => ok(!!readPushClientId(input)))

  api.post(PUSH_PATHS.BIND, ({ input, user }) => {
    clients.add({ id: readPushClientId(input), userId: user.id })
    for (const { id } of clients.where('userId', user.id).slice(0, -MAX_PHONES)) clients.remove(id)
    return ok(true)
  })

  api.post(PUSH_PATHS.UNBIND, ({ input, user }) => {
    const id = input.text('pushClientid')
    if (clients.get(id)?.userId === user.id) clients.remove(id)
    return ok(true)
  })
}
