import { ChooserFailure } from './media'
import type { Sound } from './mp3-worker'
import { simulatedPhone } from './simulated-phone'

/** Samples per second. This is enough for speech. */
const SAMPLE_RATE = 16_000

export interface Recording {
  /** Stops the recording and returns the path of an MP3 file. */
  saveAsMp3(): Promise<string>
  /** Stops the recording and deletes it. */
  cancel(): void
}

/**
 * Starts to record speech. Rejects with "auth" in the message if the user does not allow the microphone, and with
 * "https" if the browser only allows it with https.
 */
export async function startRecording(): Promise<Recording> {
  if (simulatedPhone.permissions.microphone === false) throw new ChooserFailure('startRecord:fail auth denied')
  if (!navigator.mediaDevices) throw new ChooserFailure('startRecord:fail needs https')
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch((error: DOMException) => {
    throw new ChooserFailure(`startRecord:fail ${error.name === 'NotAllowedError' ? 'auth denied' : error.name}`)
  })
  const parts: Blob[] = []
  // Each browser records in its own format. It is converted to MP3 later.
  const recorder = new MediaRecorder(stream)
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const ended = new Promise((resolve) => (recorder.onstop = resolve))
  recorder.start()

  function stopRecording(): void {
    if (recorder.state !== 'inactive') recorder.stop()
    // The phone shows that the microphone is in use until all tracks are stopped.
    for (const track of stream.getTracks()) track.stop()
  }
  return {
    cancel: stopRecording,
    async saveAsMp3() {
      stopRecording()
      await ended
      return URL.createObjectURL(await toMp3(new Blob(parts)))
    },
  }
}

/** Converts a recording to MP3. */
async function toMp3(recorded: Blob): Promise<Blob> {
  const context = new OfflineAudioContext(1, 1, SAMPLE_RATE)
  const sound = await context.decodeAudioData(await recorded.arrayBuffer())
  const mixer = new OfflineAudioContext(1, Math.max(1, Math.ceil(sound.duration * SAMPLE_RATE)), SAMPLE_RATE)
  const source = new AudioBufferSourceNode(mixer, { buffer: sound })
  source.connect(mixer.destination)
  source.start()
  const samplesAsFloats = (await mixer.startRendering()).getChannelData(0)
  const samples = Int16Array.from(samplesAsFloats, (value) => Math.max(-1, Math.min(1, value)) * 0x7fff)
  return encodeMp3({ samples, rate: SAMPLE_RATE })
}

/** Encodes MP3 in a worker, so that the page does not freeze. */
function encodeMp3(sound: Sound): Promise<Blob> {
  const worker = new Worker(new URL('./mp3-worker.ts', import.meta.url), { type: 'module' })
  return new Promise<Blob>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data)
    worker.onerror = () => reject(new Error('startRecord:fail no encoder'))
    worker.postMessage(sound, [sound.samples.buffer])
  }).finally(() => worker.terminate())
}
