import { existsSync, rmSync } from 'node:fs'
import { expect, test } from 'vitest'
import { samplePicture } from './sample-pictures'

test('a sample picture is drawn when it is first asked for', async () => {
  const known = await samplePicture('plant/tulip.png')
  rmSync(known!)
  const asked = ['plant/tulip.png', 'plant/tulip.png', 'plant/nothing.png', '../tabbar-icons/home.png']
  expect(await Promise.all(asked.map(samplePicture))).toEqual([known, known, undefined, undefined])
  expect(existsSync(known!)).toBe(true)
}, 60_000)
