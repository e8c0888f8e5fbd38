const DOT = 'data:image/gif;base64,R0lGODlhAQABAPAAAACAAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw=='
const dotImage = await (await fetch(DOT)).blob()

/** Creates a picture file for a test. `bytes` makes the file larger, for example to exceed a limit. */
export const createPhotoFile = (name: string, bytes = 0): File =>
  new File([dotImage, new Uint8Array(bytes)], name, { type: 'image/jpeg' })
