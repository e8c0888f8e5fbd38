import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import wasmFile from 'zxing-wasm/reader/zxing_reader.wasm?url'

// The library would fetch it from a public host.
prepareZXingModule({ overrides: { locateFile: () => wasmFile } })

/** Answers the text of the code in the picture, "" when there is none, and null when the library did not come. */
self.onmessage = ({ data }: MessageEvent<ImageData>) =>
  readBarcodes(data, { maxNumberOfSymbols: 1 }).then(
    ([code]) => self.postMessage(code?.text ?? ''),
    () => self.postMessage(null),
  )
