import { send as call, upload as deliver } from './http.ts'
import type * as Browser from './http.ts'
import { fromBackend, toBackend } from './native/samples'

export * from './http.ts'

export const send: typeof Browser.send = async ({ body, ...rest }) =>
  fromBackend(await call({ ...rest, body: typeof body === 'string' ? toBackend(body) : body }))

export const upload: typeof Browser.upload = async (file) => fromBackend(await deliver(file))
