import { Mp3Encoder } from '@breezystack/lamejs'

/** Uncompressed sound with one channel. `recorder.ts` sends it to this worker, which encodes it as MP3. */
export interface Sound {
  samples: Int16Array
  /** Samples per second. */
  rate: number
}

/** Size of the MP3 file in kilobits per second. */
const KBPS = 48
/** Number of samples that the encoder accepts at a time. */
const BLOCK = 1152

self.onmessage = ({ data: { samples, rate } }: MessageEvent<Sound>) => {
  const encoder = new Mp3Encoder(1, rate, KBPS)
  const parts: Uint8Array[] = []
  for (let start = 0; start < samples.length; start += BLOCK) {
    parts.push(encoder.encodeBuffer(samples.subarray(start, start + BLOCK)))
  }
  parts.push(encoder.flush())
  self.postMessage(new Blob(parts as BlobPart[], { type: 'audio/mpeg' }))
}
