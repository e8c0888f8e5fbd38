import { spawnSync } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { createPoster } from './video-posters'

/** The browser can't run as root, so tests as root need ffmpeg. */
const canDraw = process.getuid?.() !== 0 || spawnSync('ffmpeg', ['-version']).status === 0

test.runIf(canDraw)(
  'saves a poster for a video with the extension .MOV, also after another video has failed',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'films-'))
    const clip = fileURLToPath(new URL('../../public/sample-clips/cat.mp4', import.meta.url))
    copyFileSync(clip, join(folder, 'cat.MOV'))
    writeFileSync(join(folder, 'noise.mp4'), randomBytes(20_000))
    const [noise] = await Promise.allSettled(
      ['noise.mp4', 'cat.MOV'].map((name) => createPoster(join(folder, name), '')),
    )
    expect(noise!.status).toBe('rejected')
    expect(readdirSync(folder).sort()).toEqual(['cat.MOV', 'cat.jpg', 'noise.mp4'])
    rmSync(folder, { recursive: true })
  },
  60_000,
)
