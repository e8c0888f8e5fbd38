import { ChooserFailure } from './media'
import type { Sound } from './mp3-worker'
import { simulatedPhone } from './simulated-phone'

/** Enough for speech. */
const RATE = 16_000

export interface Recording {
  /** Ends it and answers the path of an MP3 file. */
  finish(): Promise<string>
  /** Ends it; nothing of it stays. */
  cancel(): void
}

/**
 * Records speech until it is told to end. Fails with "auth" in its text when the user does not let the app listen, and
 * with "https" where the browser lets nobody listen who came over plain http.
 */
export async function startRecording(): Promise<Recording> {
  if (simulatedPhone.permissions.microphone === false) throw new ChooserFailure('startRecord:fail auth denied')
  if (!navigator.mediaDevices) throw new ChooserFailure('startRecord:fail needs https')
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch((error: DOMException) => {
    throw new ChooserFailure(`startRecord:fail ${error.name === 'NotAllowedError' ? 'auth denied' : error.name}`)
  })
  const parts: Blob[] = []
  // In whatever form this phone has.
  const recorder = new MediaRecorder(stream)
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const ended = new Promise((resolve) => (recorder.onstop = resolve))
  recorder.start()

  function cancel(): void {
    if (recorder.state !== 'inactive') recorder.stop()
    // The phone shows that somebody listens until every track has ended.
    for (const track of stream.getTracks()) track.stop()
  }
  return {
    cancel,
    async finish() {
      cancel()
      await ended
      return URL.createObjectURL(await toMp3(new Blob(parts)))
    },
  }
}

async function toMp3(recorded: Blob): Promise<Blob> {
  const context = new OfflineAudioContext(1, 1, RATE)
  const sound = await context.decodeAudioData(await recorded.arrayBuffer())
  const mixer = new OfflineAudioContext(1, Math.max(1, Math.ceil(sound.duration * RATE)), RATE)
  const source = new AudioBufferSourceNode(mixer, { buffer: sound })
  source.connect(mixer.destination)
  source.start()
  const loudness = (await mixer.startRendering()).getChannelData(0)
  const samples = Int16Array.from(loudness, (value) => Math.max(-1, Math.min(1, value)) * 0x7fff)
  return encode({ samples, rate: RATE })
}

function encode(sound: Sound): Promise<Blob> {
  const worker = new Worker(new URL('./mp3-worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = () => reject(new Error('startRecord:fail no encoder'))
    worker.postMessage(sound, [sound.samples.buffer])
  }).finally(() => worker.terminate())
}
