import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import wasmFile from 'zxing-wasm/reader/zxing_reader.wasm?url'

// The library would fetch it from a public host.
prepareZXingModule({ overrides: { locateFile: () => wasmFile } })

/** Answers the text of the code in the picture, "" when there is none. */
self.onmessage = async ({ data }: MessageEvent<ImageData>) => {
  const [code] = await readBarcodes(data, { maxNumberOfSymbols: 1 })
  self.postMessage(code?.text ?? '')
}
