import { PUSH_PATHS } from '../../app/services/endpoints/users'
import { type Area, ok, open } from './area'
import { defineTable } from './store'

/** An installation that can receive push messages, and who is signed in there. */
const PUSH_CLIENTS = defineTable<{ id: string; userId: number | null }>('pushClients')

export const push: Area = ({ api, store }) => {
  const clients = store.open(PUSH_CLIENTS)

  function link(id: string, userId: number | null) {
    if (clients.get(id)) clients.update(id, { userId })
    else clients.add({ id, userId })
  }

  api.post(PUSH_PATHS.REGISTER, open, ({ input }) => {
    const id = input.text('pushClientid')
    if (!clients.get(id)) link(id, null)
    return ok(true)
  })

  api.post(PUSH_PATHS.BIND, ({ input, user }) => {
    link(input.text('pushClientid'), user.id)
    return ok(true)
  })

  api.post(PUSH_PATHS.UNBIND, ({ input, user }) => {
    const client = clients.get(input.text('pushClientid'))
    if (client?.userId === user.id) link(client.id, null)
    return ok(true)
  })
}
