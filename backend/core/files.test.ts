import { readdirSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import sharp, { type SharpOptions } from 'sharp'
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

test('a photo also comes small, standing upright; what cannot be read comes as it is', async () => {
  const backend = await startBackend()
  const { accessToken } = await backend.signIn('13800000001')
  async function upload(content: Uint8Array<ArrayBuffer>, name: string) {
    const body = new FormData()
    body.append('file', new Blob([content]), name)
    const headers = { authorization: accessToken }
    const reply = await fetch(`${backend.url}/api/app-api/infra/file/upload`, { method: 'POST', headers, body })
    return ((await reply.json()) as { data: string }).data.replace('/files/', '/files/small/')
  }
  const noise = {
    create: { width: 3000, height: 2000, channels: 3, noise: { type: 'gaussian', mean: 128, sigma: 20 } },
  }
  const photo = await sharp(noise as SharpOptions)
    .jpeg()
    .withMetadata({ orientation: 6 })
    .toBuffer()
  const address = await upload(new Uint8Array(photo), 'photo.jpg')
  const replies = await Promise.all([1, 2, 3].map(async () => (await fetch(address)).arrayBuffer()))
  expect(await sharp(replies[2]).metadata()).toMatchObject({ format: 'webp', width: 480, height: 720 })
  expect(replies[0]!.byteLength).toBeLessThan(photo.length / 10)

  const broken = await fetch(await upload(new TextEncoder().encode('no photo'), 'broken.jpg'))
  expect([broken.headers.get('content-type'), await broken.text()]).toEqual(['image/jpeg', 'no photo'])
  await backend.stop()
})
