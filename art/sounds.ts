import { Mp3Encoder } from '@breezystack/lamejs'

const SAMPLE_RATE = 44100

/** Creates an MP3 file. `getAmplitude` returns the value of the sound wave at a time in seconds, from -1 to 1. */
function encodeMp3(seconds: number, getAmplitude: (time: number) => number) {
  const samples = Int16Array.from(
    { length: Math.round(seconds * SAMPLE_RATE) },
    (_, i) => getAmplitude(i / SAMPLE_RATE) * 32767,
  )
  const encoder = new Mp3Encoder(1, SAMPLE_RATE, 64)
  // The encoder returns signed bytes, which `Buffer.concat` doesn't accept.
  return Buffer.concat([encoder.encodeBuffer(samples), encoder.flush()].map((part) => Uint8Array.from(part)))
}

/**
 * Returns the value of a sound wave that sounds like a xylophone, `time` seconds after the note was struck. `frequency`
 * is in hertz.
 */
function getNoteAmplitude(time: number, frequency: number) {
  if (time < 0) return 0
  const attack = Math.min(1, time / 0.004)
  // Each tone has a frequency compared with the lowest one, a volume, and a speed at which it fades.
  const partials = [
    [1, 1, 5],
    [2, 0.28, 8],
    [3.93, 0.16, 16],
  ] as const
  return (
    partials.reduce(
      (sum, [ratio, volume, decay]) =>
        sum + volume * Math.exp(-decay * time) * Math.sin(2 * Math.PI * frequency * ratio * time),
      0,
    ) * attack
  )
}

/** Creates a sound of two soft notes, the second one higher. */
export const createChime = () =>
  encodeMp3(
    1.1,
    (time) =>
      0.32 *
      (getNoteAmplitude(time, 783.99) + 0.9 * getNoteAmplitude(time - 0.13, 1174.66)) *
      Math.min(1, (1.1 - time) / 0.1),
  )

export const createSilence = () => encodeMp3(2, () => 0)
