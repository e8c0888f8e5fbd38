import { copyFileSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { makePoster } from './film-posters'

test('a film from a phone gets its still picture, whatever ending the phone gave it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'films-'))
  const clip = fileURLToPath(new URL('../../public/sample-clips/cat.mp4', import.meta.url))
  copyFileSync(clip, join(folder, 'cat.MOV'))
  await makePoster(join(folder, 'cat.MOV'))
  expect(readdirSync(folder).sort()).toEqual(['cat.MOV', 'cat.jpg'])
  rmSync(folder, { recursive: true })
}, 60_000)
