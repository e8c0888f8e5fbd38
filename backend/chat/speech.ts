import { CHAT } from '../../app/services/endpoints/chat'
import { type Backend, NOT_POSSIBLE, ok, refuse } from '../core/area'

/** A service that takes a recording as the form's part "file" and answers JSON with its `text`. */
const ADDRESS = process.env.SPEECH_SERVICE_URL
const PATIENCE = 30_000
/** In bytes; a minute of speech takes one million. */
const LARGEST = 10 * 1024 * 1024

/** Turns recordings into text. Without a service the call is refused: nobody gets words that they did not say. */
export function addSpeechRecognition({ api, bus }: Pick<Backend, 'api' | 'bus'>) {
  let given: string | undefined
  bus.on('control-chat', ({ speech }) => (given = speech ?? given))
  bus.on('reset', () => (given = undefined))

  api.post(CHAT.VOICE_TO_TEXT, async (request) => {
    if (given !== undefined) return ok({ text: given })
    // Before it is read: nobody will hear it.
    const address = ADDRESS ?? refuse(NOT_POSSIBLE, '语音识别暂未开通')
    const part = (await request.file({ limits: { fileSize: LARGEST } })) ?? refuse(NOT_POSSIBLE, '没有收到录音')
    const recording = await part.toBuffer()
    const form = new FormData()
    form.append('file', new Blob([new Uint8Array(recording)], { type: part.mimetype }), part.filename)
    const answer = await fetch(address, { method: 'POST', body: form, signal: AbortSignal.timeout(PATIENCE) })
      .then((response) => (response.ok ? response.json() : undefined))
      .catch(() => undefined)
    const { text } = (answer as { text?: string } | undefined) ?? refuse(NOT_POSSIBLE, '语音识别失败，请重试')
    return ok({ text: String(text ?? '') })
  })
}
