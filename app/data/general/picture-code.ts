import { fillPath } from '../../services/fill-path'
import { uploadFile } from '../../services/upload'
import { settings } from '../../settings'
import { readCodeFromPicture } from '../../shell/code-scanner'
import { sendHttpRequest } from '../../shell/http'
import { log } from '../../shell/log'

/** Reply of the external service that reads codes in pictures. */
interface CodeReply {
  /** Status of the request. It is 200 if the picture contains a QR code or bar code, whose text is then in `data`. */
  code?: number
  data?: string
  msg?: string
}

/**
 * Reads the QR code or bar code in a picture. If the phone finds none, uses an external service, if one is configured.
 * Rejects with an error message for the user, which can be empty.
 */
export async function recognizeCode(picturePath: string): Promise<string> {
  const text = await readCodeFromPicture(picturePath).catch((error) => {
    log('warn', 'data/picture-code', error)
    // The error has no message, so that the page shows its own message.
    if (!settings.codeReaderHost) throw new Error()
    return ''
  })
  if (text) return text
  if (!settings.codeReaderHost) throw new Error('识别失败，图片里没有找到二维码')
  const url = settings.codeReaderHost + fillPath('/api/deqrcode', { url: await uploadFile({ filePath: picturePath }) })
  const { code, data, msg } = (await sendHttpRequest({ url })).body as CodeReply
  if (Number(code) !== 200 || !data) throw new Error(msg || '识别失败')
  return data
}
