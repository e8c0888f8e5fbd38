import { readFileSync } from 'node:fs'

interface Place {
  code: string
  name: string
  inside: Place[]
}

/**
 * Provinces, cities and districts, each with its official code filled up with zeros. A few cities have no districts:
 * their towns take that place.
 */
export function regionTree() {
  const china: Place = { code: '', name: '', inside: [] }
  const above = [china]
  for (const line of readFileSync(new URL('data/regions.txt', import.meta.url), 'utf8')
    .trimEnd()
    .split('\n')) {
    const [, indent, code, name] = /^( *)(\d+) (.+)$/.exec(line)!
    const depth = indent!.length / 2
    const place = { code: code!, name: name!, inside: [] }
    above[depth]!.inside.push(place)
    above[depth + 1] = place
  }
  return china.inside.map(({ name: province, code, inside }) => ({
    province,
    code: code.padEnd(6, '0'),
    citys: inside.map(({ name: city, code, inside }) => ({
      city,
      code: code.padEnd(12, '0'),
      areas: inside.map(({ name: area, code }) => ({ area, code: code.padEnd(12, '0') })),
    })),
  }))
}
