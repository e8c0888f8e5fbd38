import createLibrary from 'libheif-js/libheif-wasm/libheif.js'
import wasmFile from 'libheif-js/libheif-wasm/libheif.wasm?url'

/** Answers the picture in the file, and null when there is none that can be read. */
async function open(file: Blob): Promise<ImageBitmap | null> {
  const [wasm, content] = await Promise.all([(await fetch(wasmFile)).arrayBuffer(), file.arrayBuffer()])
  const [picture] = new (createLibrary({ wasmBinary: wasm }).HeifDecoder)().decode(content)
  if (!picture) return null
  const pixels = new ImageData(picture.get_width(), picture.get_height())
  const drawn = await new Promise((resolve) => picture.display(pixels, resolve))
  return drawn ? createImageBitmap(pixels) : null
}

/** A failure means that the library did not come. */
self.onmessage = ({ data }: MessageEvent<Blob>) =>
  open(data).then(
    (picture) => self.postMessage(picture, { transfer: picture ? [picture] : [] }),
    (error: unknown) => self.reportError(error),
  )
