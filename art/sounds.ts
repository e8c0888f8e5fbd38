import { Mp3Encoder } from '@breezystack/lamejs'

const RATE = 44100

function mp3(seconds: number, level: (time: number) => number) {
  const samples = Int16Array.from({ length: Math.round(seconds * RATE) }, (_, i) => level(i / RATE) * 32767)
  const encoder = new Mp3Encoder(1, RATE, 64)
  // The encoder gives signed bytes, which Buffer.concat refuses.
  return Buffer.concat([encoder.encodeBuffer(samples), encoder.flush()].map((part) => Uint8Array.from(part)))
}

/** A struck bar of wood and metal: a few partials that fade, the higher the sooner. */
function strike(time: number, pitch: number) {
  if (time < 0) return 0
  const attack = Math.min(1, time / 0.004)
  const partials = [
    [1, 1, 5],
    [2, 0.28, 8],
    [3.93, 0.16, 16],
  ] as const
  return (
    partials.reduce(
      (sum, [ratio, loud, fade]) => sum + loud * Math.exp(-fade * time) * Math.sin(2 * Math.PI * pitch * ratio * time),
      0,
    ) * attack
  )
}

/** Two soft rising notes, a fifth apart. */
export const chime = () =>
  mp3(
    1.1,
    (time) => 0.32 * (strike(time, 783.99) + 0.9 * strike(time - 0.13, 1174.66)) * Math.min(1, (1.1 - time) / 0.1),
  )

export const silence = () => mp3(2, () => 0)
