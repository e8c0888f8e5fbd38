import { Mp3Encoder } from '@breezystack/lamejs'

/** What the recorder sends here: one channel of sound. */
export interface Sound {
  samples: Int16Array
  /** Samples in a second. */
  rate: number
}

const KBPS = 48
/** What the encoder takes at once. */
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
