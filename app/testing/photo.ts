const DOT = 'data:image/gif;base64,R0lGODlhAQABAPAAAACAAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='
const dot = await (await fetch(DOT)).blob()

/** A file with a picture in it, as large as the test needs it. */
export const photo = (name: string, bytes = 0): File =>
  new File([dot, new Uint8Array(bytes)], name, { type: 'image/jpeg' })
