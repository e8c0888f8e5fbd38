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
