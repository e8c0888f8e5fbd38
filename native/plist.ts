export type PlistValue = string | boolean | PlistValue[] | { [key: string]: PlistValue }

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

function element(value: PlistValue, indent: string): string {
  if (typeof value === 'string') return `${indent}<string>${escape(value)}</string>`
  if (typeof value === 'boolean') return `${indent}<${value}/>`
  const inner = `${indent}  `
  const [name, parts] = Array.isArray(value)
    ? ['array', value.map((one) => element(one, inner))]
    : ['dict', Object.entries(value).map(([key, one]) => `${inner}<key>${escape(key)}</key>\n${element(one, inner)}`)]
  return parts.length ? `${indent}<${name}>\n${parts.join('\n')}\n${indent}</${name}>` : `${indent}<${name}/>`
}

/** A property list, the form in which Apple's systems keep settings. */
export const plist = (value: PlistValue) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
${element(value, '')}
</plist>
`
