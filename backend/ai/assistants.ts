import { readFile } from 'node:fs/promises'
import { ASSISTANT } from '../../app/services/endpoints/ai'
import { type RouteModule, ok } from '../core/routes'
import { createToken } from '../users/sessions'

/**
 * Routes that replace the external service for AI assistants. They return an access token and the script of the chat.
 */
export const assistants: RouteModule = ({ api, site }) => {
  api.get(ASSISTANT.ACCESS_TOKEN, () => ok(createToken('wt')))

  site.get('/web-chat/client.js', async (_, reply) =>
    reply
      .type('text/javascript; charset=utf-8')
      .header('Cache-Control', 'no-cache')
      .send(await readFile(new URL('web-chat-client.js', import.meta.url), 'utf8')),
  )
}
