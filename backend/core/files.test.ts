import { readdirSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newDataDir, startBackend } from '../testing'

test('an upload that has stalled neither keeps the backend from ending nor leaves a piece behind', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const dataDir = newDataDir()
  const pieces = () => readdirSync(join(dataDir, 'files')).filter((name) => name.endsWith('.part'))
  const backend = await startBackend(dataDir)
  const { accessToken } = await backend.signIn('13800000001')
  const upload = request(`${backend.url}/api/app-api/infra/file/upload`, {
    method: 'POST',
    headers: { authorization: accessToken, 'content-type': 'multipart/form-data; boundary=line' },
  })
  const broken = new Promise((resolve) => upload.on('error', resolve))
  upload.write('--line\r\ncontent-disposition: form-data; name="file"; filename="a.png"\r\n\r\nhalf of it')
  await expect.poll(pieces).toHaveLength(1)
  await backend.stop()
  await broken

  // As if the process had been killed.
  writeFileSync(join(dataDir, 'files/a.png.part'), 'half of it')
  const next = await startBackend(dataDir)
  expect(pieces()).toEqual([])
  await next.stop()
}, 15_000)
