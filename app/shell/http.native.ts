import { sendHttpRequest as sendFromBrowser, sendFile as uploadFromBrowser } from './http.ts'
import type * as Browser from './http.ts'
import { toAbsoluteSampleUrls, toRelativeSampleUrls } from './native/sample-urls'

export * from './http.ts'

export const sendHttpRequest: typeof Browser.sendHttpRequest = async ({ body, ...rest }) =>
  toAbsoluteSampleUrls(
    await sendFromBrowser({ ...rest, body: typeof body === 'string' ? toRelativeSampleUrls(body) : body }),
  )

export const sendFile: typeof Browser.sendFile = async (file) => toAbsoluteSampleUrls(await uploadFromBrowser(file))
