import { readFileSync } from 'node:fs'

/** A province, a city or a district. */
interface Region {
  code: string
  name: string
  children: Region[]
}

/**
 * Returns all provinces with their cities and districts. Official codes are filled up with zeros to a fixed length. A
 * few cities have no districts, so their towns are listed instead.
 */
export function readRegionTree() {
  const china: Region = { code: '', name: '', children: [] }
  const parents = [china]
  for (const line of readFileSync(new URL('data/regions.txt', import.meta.url), 'utf8')
    .trimEnd()
    .split('\n')) {
    // In the file, cities are indented by two spaces and districts by four.
    const [, indent, code, name] = /^( *)(\d+) (.+)$/.exec(line)!
    const depth = indent!.length / 2
    const region = { code: code!, name: name!, children: [] }
    parents[depth]!.children.push(region)
    parents[depth + 1] = region
  }
  return china.children.map(({ name: province, code, children }) => ({
    province,
    code: code.padEnd(6, '0'),
    citys: children.map(({ name: city, code, children }) => ({
      city,
      code: code.padEnd(12, '0'),
      areas: children.map(({ name: area, code }) => ({ area, code: code.padEnd(12, '0') })),
    })),
  }))
}
