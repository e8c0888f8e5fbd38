import { existsSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { madeFile } from './made-files'

test('a picture is drawn when it is first asked for', async () => {
  const known = await madeFile('sample/plant/tulip.png')
  rmSync(known!)
  const asked = ['sample/plant/tulip.png', 'sample/plant/tulip.png', 'sample/nothing.png', '../manifest.webmanifest']
  expect(await Promise.all(asked.map(madeFile))).toEqual([known, known, undefined, undefined])
  expect(existsSync(known!)).toBe(true)
}, 60_000)
