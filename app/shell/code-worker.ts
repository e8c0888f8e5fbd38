import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import wasmFile from 'zxing-wasm/reader/zxing_reader.wasm?url'

// Uses the file of this app. By default the library would download it from a public server.
prepareZXingModule({ overrides: { locateFile: () => wasmFile } })

/**
 * Sends back the text of the code in a picture, an empty text if there is none, or null if the library could not be
 * loaded.
 */
self.onmessage = ({ data }: MessageEvent<ImageData>) =>
  readBarcodes(data, { maxNumberOfSymbols: 1 }).then(
    ([code]) => self.postMessage(code?.text ?? ''),
    () => self.postMessage(null),
  )
