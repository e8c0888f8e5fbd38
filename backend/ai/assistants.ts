import { readFile } from 'node:fs/promises'
import { ASSISTANT } from '../../app/services/endpoints/ai'
import { type Area, ok } from '../core/area'
import { newToken } from '../users/sessions'

/** What the outside agent service does for the assistants: it lets users in and draws the chat. */
export const assistants: Area = ({ api, site }) => {
  api.get(ASSISTANT.ACCESS_TOKEN, () => ok(newToken('wt')))

  site.get('/web-chat/client.js', async (_, reply) =>
    reply
      .type('text/javascript; charset=utf-8')
      .header('Cache-Control', 'no-cache')
      .send(await readFile(new URL('web-chat-client.js', import.meta.url), 'utf8')),
  )
}
