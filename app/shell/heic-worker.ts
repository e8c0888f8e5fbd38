import createLibrary from 'libheif-js/libheif-wasm/libheif.js'
import wasmFile from 'libheif-js/libheif-wasm/libheif.wasm?url'

/** Decodes a HEIC picture. Returns null if the file contains no valid picture. */
async function decodeHeicFile(file: Blob): Promise<ImageBitmap | null> {
  const [wasm, content] = await Promise.all([(await fetch(wasmFile)).arrayBuffer(), file.arrayBuffer()])
  const [picture] = new (createLibrary({ wasmBinary: wasm }).HeifDecoder)().decode(content)
  if (!picture) return null
  const pixels = new ImageData(picture.get_width(), picture.get_height())
  const isDecoded = await new Promise((resolve) => picture.display(pixels, resolve))
  return isDecoded ? createImageBitmap(pixels) : null
}

/** Sends back the decoded picture. An error means that the decoder could not be loaded. */
self.onmessage = ({ data }: MessageEvent<Blob>) =>
  decodeHeicFile(data).then(
    (picture) => self.postMessage(picture, { transfer: picture ? [picture] : [] }),
    (error: unknown) => self.reportError(error),
  )
