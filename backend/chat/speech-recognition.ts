import { CHAT } from '../../app/services/endpoints/chat'
import { type Backend, NOT_POSSIBLE, ok, refuse } from '../core/routes'

/**
 * Address of the speech recognition service. It receives a recording as the field `file` of a form and replies with
 * JSON that contains its `text`.
 */
const SERVICE_URL = process.env.SPEECH_SERVICE_URL
const TIMEOUT_MS = 30_000
/** Maximum size of a recording in bytes. One minute of speech takes about a million. */
const MAX_RECORDING_SIZE = 10 * 1024 * 1024

/** Adds the route that converts a recording to text. It refuses requests if no service is set up. */
export function addSpeechRecognition({ api, bus }: Pick<Backend, 'api' | 'bus'>) {
  let testText: string | undefined
  bus.on('control-chat', ({ speech }) => (testText = speech ?? testText))
  bus.on('reset', () => (testText = undefined))

  api.post(CHAT.VOICE_TO_TEXT, async (request) => {
    if (testText !== undefined) return ok({ text: testText })
    // Refuses before the recording is received, because there is no use for it.
    const serviceUrl = SERVICE_URL ?? refuse(NOT_POSSIBLE, '语音识别暂未开通')
    const file =
      (await request.file({ limits: { fileSize: MAX_RECORDING_SIZE } })) ?? refuse(NOT_POSSIBLE, '没有收到录音')
    const recording = await file.toBuffer()
    const form = new FormData()
    form.append('file', new Blob([new Uint8Array(recording)], { type: file.mimetype }), file.filename)
    const reply = await fetch(serviceUrl, { method: 'POST', body: form, signal: AbortSignal.timeout(TIMEOUT_MS) })
      .then((response) => (response.ok ? response.json() : undefined))
      .catch(() => undefined)
    const { text } = (reply as { text?: string } | undefined) ?? refuse(NOT_POSSIBLE, '语音识别失败，请重试')
    return ok({ text: String(text ?? '') })
  })
}
