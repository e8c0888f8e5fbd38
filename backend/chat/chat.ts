import { type Area, open } from '../core/area'
import { POLICY_VIOLATION, sessionsOf } from '../users/sessions'

/** The chat connection: kept open for as long as the phone keeps it; its heartbeats need no answer. */
export const chat: Area = ({ api, store }) => {
  const sessions = sessionsOf(store)

  api.get<{ Params: { token: string } }>('/pet/chat/ws/:token', { ...open, websocket: true }, (socket, { params }) => {
    if (!sessions.userOf(params.token)) socket.close(POLICY_VIOLATION, 'not signed in')
  })
}
