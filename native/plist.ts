export type PlistValue = string | boolean | PlistValue[] | { [key: string]: PlistValue }

const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** Converts a value into an XML element of a property list. */
function buildXmlElement(value: PlistValue, indent: string): string {
  if (typeof value === 'string') return `${indent}<string>${escapeXml(value)}</string>`
  if (typeof value === 'boolean') return `${indent}<${value}/>`
  const innerIndent = `${indent}  `
  const [name, parts] = Array.isArray(value)
    ? ['array', value.map((item) => buildXmlElement(item, innerIndent))]
    : [
        'dict',
        Object.entries(value).map(
          ([key, item]) => `${innerIndent}<key>${escapeXml(key)}</key>\n${buildXmlElement(item, innerIndent)}`,
        ),
      ]
  return parts.length ? `${indent}<${name}>\n${parts.join('\n')}\n${indent}</${name}>` : `${indent}<${name}/>`
}

/** Converts a value into a property list, the XML format for settings on Apple's systems. */
export const buildPlist = (value: PlistValue) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
${buildXmlElement(value, '')}
</plist>
`
