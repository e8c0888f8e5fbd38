import { statfs } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import { startSharedBackend } from '../testing'

vi.mock('node:fs/promises', { spy: true })

const MB = 1024 ** 2
const backend = await startSharedBackend()

test('refuses an upload when it would fill the disk together with those that are still arriving', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const { accessToken } = await backend.signIn('13800000001')
  async function upload() {
    const body = new FormData()
    body.append('file', new Blob([new Uint8Array(4 * MB)]), 'film.mp4')
    const headers = { authorization: accessToken }
    const reply = await fetch(`${backend.url}/api/app-api/infra/file/upload`, { method: 'POST', headers, body })
    return ((await reply.json()) as { code: number }).code
  }
  // The disk has 100 MB, of which 5 % must stay free.
  const setFreeSpace = (bavail: number) =>
    vi.mocked(statfs).mockResolvedValue({ bavail, blocks: 100, bsize: MB } as Awaited<ReturnType<typeof statfs>>)
  setFreeSpace(10)
  expect((await Promise.all([upload(), upload()])).sort()).toEqual([0, 429])
  expect(await upload()).toBe(0)
  setFreeSpace(8)
  expect(await upload()).toBe(429)
})
