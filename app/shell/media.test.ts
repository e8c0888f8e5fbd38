import { expect, test } from 'vitest'
import { compress } from './media'

/** Sixteen by eight, all red. */
const AVIF =
  'AAAAHGZ0eXBhdmlmAAAAAG1pZjFhdmlmbWlhZgAAANZtZXRhAAAAAAAAACFoZGxyAAAAAAAAAABwaWN0AAAAAAAAAAAAAAAAAAAAACJpbG9jAAAAAERAAAEAAQAAAAAA+gABAAAAAAAAACMAAAAjaWluZgAAAAAAAQAAABVpbmZlAgAAAAABAABhdjAxAAAAAA5waXRtAAAAAAABAAAAVmlwcnAAAAA4aXBjbwAAAAxhdjFDgSACAAAAABRpc3BlAAAAAAAAABAAAAAIAAAAEHBpeGkAAAAAAwgICAAAABZpcG1hAAAAAAAAAAEAAQOBAgMAAAArbWRhdBIACgg4DL+0gIaDSDIVHEJi5OAAFgAAsJ/OXnW3C/dPQTnA'

test('an AVIF becomes a JPEG, also one that calls itself so', async () => {
  const file = await (await fetch(`data:image/jpeg;base64,${AVIF}`)).blob()
  const sent = await compress(file)
  expect(new Uint8Array(await sent.slice(0, 2).arrayBuffer())).toEqual(new Uint8Array([0xff, 0xd8]))
  const { width, height } = await createImageBitmap(sent)
  expect([width, height]).toEqual([16, 8])
})
