import { expect, test } from 'vitest'
import { compressPicture } from './media'

/** Two AVIF pictures of 16 x 8 px, as Base64. */
const RED =
  'AAAAHGZ0eXBhdmlmAAAAAG1pZjFhdmlmbWlhZgAAANZtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAACJpbG9jAAAAAERAAAEAAQAAAAAA+gABAAAAAAAAACMAAAAjaWluZgAAAAAAAQAAABVpbmZlAgAAAAABAABhdjAxAAAAAA5waXRtAAAAAAABAAAAVmlwcnAAAAA4aXBjbwAAAAxhdjFDgSACAAAAABRpc3BlAAAAAAAAABAAAAAIAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAgMAAAArbWRhdBIACgg4DL+0gIaDSDIVHEJi5OAAFgAAsJ/OXnW3C/dPQTnA'
const TRANSPARENT =
  'AAAAHGZ0eXBhdmlmAAAAAG1pZjFhdmlmbWlhZgAAAXBtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAADRpbG9jAAAAAERAAAIAAQAAAAABlAABAAAAAAAAAB8AAgAAAAABswABAAAAAAAAABMAAAA4aWluZgAAAAAAAgAAABVpbmZlAgAAAAABAABhdjAxAAAAABVpbmZlAgAAAAACAABhdjAxAAAAAA5waXRtAAAAAAABAAAAr2lwcnAAAACKaXBjbwAAAAxhdjFDgSACAAAAABRpc3BlAAAAAAAAABAAAAAIAAAAEHBpeGkAAAAAAwgICAAAAAxhdjFDgQAcAAAAAA5waXhpAAAAAAEIAAAAOGF1eEMAAAAAdXJuOm1wZWc6bXBlZ0I6Y2ljcDpzeXN0ZW1zOmF1eGlsaWFyeTphbHBoYQAAAAAdaXBtYQAAAAAAAAACAAEDgQIDAAIEhAIFhgAAABppcmVmAAAAAAAAAA5hdXhsAAIAAQABAAAAOm1kYXQSAAoIOAy/toCGg0gyER/yYoTgABYAAACwn85edXaAEgAKBRgMv/KoMggfkAABAAJlCg=='

test.each([
  ['red', RED, [209, 49, 33]],
  ['transparent, which becomes white', TRANSPARENT, [255, 255, 255]],
])('converts an AVIF picture to JPEG, even if its type says JPEG: %s', async (_, picture, colour) => {
  const file = await (await fetch(`data:image/jpeg;base64,${picture}`)).blob()
  const sent = await compressPicture(file)
  expect(new Uint8Array(await sent.slice(0, 2).arrayBuffer())).toEqual(new Uint8Array([0xff, 0xd8]))
  const context = new OffscreenCanvas(16, 8).getContext('2d')!
  context.drawImage(await createImageBitmap(sent), 0, 0)
  expect([...context.getImageData(15, 7, 1, 1).data.slice(0, 3)]).toEqual(colour)
})
