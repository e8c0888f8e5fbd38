import { existsSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { findOrGenerateFile } from './generated-files'

test('generates a missing picture when it is first requested', async () => {
  const path = await findOrGenerateFile('sample/plant/tulip.png')
  rmSync(path!)
  const requestedNames = [
    'sample/plant/tulip.png',
    'sample/plant/tulip.png',
    'sample/nothing.png',
    '../manifest.webmanifest',
  ]
  expect(await Promise.all(requestedNames.map(findOrGenerateFile))).toEqual([path, path, undefined, undefined])
  expect(existsSync(path!)).toBe(true)
}, 60_000)
