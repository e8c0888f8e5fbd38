import { fillPath } from '../../services/fill-path'
import { uploadFile } from '../../services/upload'
import { settings } from '../../settings'
import { readCode } from '../../shell/code-scanner'
import { send } from '../../shell/http'
import { log } from '../../shell/log'

/** What the outside service says of a picture. */
interface CodeReply {
  /** 200 when it has found a code. */
  code?: number
  data?: string
  msg?: string
}

/**
 * The text of the QR code or bar code in a picture. The phone reads it; where it finds none, an outside service may
 * know better, if there is one. Fails with a text to show, or none.
 */
export async function recognizeCode(filePath: string): Promise<string> {
  const text = await readCode(filePath).catch((failure) => {
    log('warn', 'data/picture-code', failure)
    // The page knows what to say.
    if (!settings.codeReaderHost) throw new Error()
    return ''
  })
  if (text) return text
  if (!settings.codeReaderHost) throw new Error('识别失败，图片里没有找到二维码')
  const url = settings.codeReaderHost + fillPath('/api/deqrcode', { url: await uploadFile({ filePath }) })
  const { code, data, msg } = (await send({ url })).body as CodeReply
  if (Number(code) !== 200 || !data) throw new Error(msg || '识别失败')
  return data
}
