/// <reference types="vite/client" />

// Data packages of many megabytes, told in a line instead of being read whole by the type checker.
declare module '@iconify-json/*' {
  const set: { icons: Record<string, { body: string }> }
  export default set
}
declare module '*.json' {
  const content: unknown
  export default content
}

// What is used of it: its own types tell nothing of the decoder.
declare module 'libheif-js/libheif-wasm/libheif.js' {
  interface Picture {
    get_width(): number
    get_height(): number
    /** Fills the pixels and answers them, or null. */
    display(pixels: ImageData, answer: (pixels: ImageData | null) => void): void
  }
  export default function createLibrary(options: { wasmBinary: ArrayBuffer }): {
    HeifDecoder: new () => { decode(file: ArrayBuffer): Picture[] }
  }
}
