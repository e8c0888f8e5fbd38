/// <reference types="vite/client" />

// Without these declarations, the type checker would read JSON files of many megabytes.
declare module '@iconify-json/*' {
  const set: { icons: Record<string, { body: string }> }
  export default set
}
declare module '*.json' {
  const content: unknown
  export default content
}

// The part of this library that the app uses. The library's own types don't include the decoder.
declare module 'libheif-js/libheif-wasm/libheif.js' {
  interface Picture {
    get_width(): number
    get_height(): number
    /** Fills `pixels` and passes them to the callback, or null if that fails. */
    display(pixels: ImageData, callback: (pixels: ImageData | null) => void): void
  }
  export default function createLibrary(options: { wasmBinary: ArrayBuffer }): {
    HeifDecoder: new () => { decode(file: ArrayBuffer): Picture[] }
  }
}
