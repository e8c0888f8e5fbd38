import { send as sendFromBrowser, upload as uploadFromBrowser } from './http.ts'
import type * as Browser from './http.ts'
import { toAbsoluteSampleUrls, toRelativeSampleUrls } from './native/samples'

export * from './http.ts'

export const send: typeof Browser.send = async ({ body, ...rest }) =>
  toAbsoluteSampleUrls(
    await sendFromBrowser({ ...rest, body: typeof body === 'string' ? toRelativeSampleUrls(body) : body }),
  )

export const upload: typeof Browser.upload = async (file) => toAbsoluteSampleUrls(await uploadFromBrowser(file))
