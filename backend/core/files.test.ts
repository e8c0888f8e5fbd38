import { existsSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { Agent, request } from 'node:http'
import { basename, join } from 'node:path'
import { text } from 'node:stream/consumers'
import sharp, { type SharpOptions } from 'sharp'
import { expect, test, vi } from 'vitest'
import { createDataDir, startBackend } from '../testing'
import { saveGeneratedFile, buildFilePath } from './files'
import { Store } from './store'
import { defineDailyLimit } from './daily-limit'

test('closes the backend during a stalled upload and removes its incomplete file', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const dataDir = createDataDir()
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

  // The file that remains when the process is killed.
  writeFileSync(join(dataDir, 'files/a.png.part'), 'half of it')
  const next = await startBackend(dataDir)
  expect(pieces()).toEqual([])
  await next.stop()
}, 15_000)

const blue = { create: { width: 1, height: 1, channels: 3, background: 'blue' } } as const
const picture = new Uint8Array(await sharp(blue).gif().toBuffer())

/** Uploads a file and returns its URL. */
async function uploadFile(url: string, token: string, content: Uint8Array<ArrayBuffer> | string, name: string) {
  const body = new FormData()
  body.append('file', new Blob([content]), name)
  const headers = { authorization: token }
  const reply = await fetch(`${url}/api/app-api/infra/file/upload`, { method: 'POST', headers, body })
  return ((await reply.json()) as { data: string }).data
}

/** Creates a video with two tracks of pictures and one with the positions of the camera. */
function createVideo(place: string) {
  const number = (value: number) => String.fromCharCode(0, 0, value >> 8, value & 255)
  const box = (name: string, ...content: string[]) => number(content.join('').length + 8) + name + content.join('')
  const track = (kind: string, at: number) => {
    const parts = box('minf', box('stbl', box('stco', number(0), number(1), number(at))))
    return box('trak', box('mdia', box('hdlr', number(0), number(0), kind), parts), box('udta', place))
  }
  const about = box('udta', box('\xa9xyz', place)) + box('meta', place)
  const start = box('ftyp', 'isom')
  const at = start.length + 8
  const parts = box('mdat', 'pictures', place, 'more')
  const end = box('moov', track('vide', at), track('meta', at + 8), track('vide', at + 8 + place.length), about)
  return Buffer.from(start + parts + end + box('uuid', place), 'latin1')
}

test('removes the place from photos and videos, but keeps the orientation and the colours', async () => {
  const backend = await startBackend()
  const { accessToken } = await backend.signIn('13812345678')
  const stripes = Uint8Array.from({ length: 9 * 5 * 3 }, (_, place) => place)
  const photo = sharp(stripes, { raw: { width: 9, height: 5, channels: 3 } })
    .withMetadata({ orientation: 6 })
    .withIccProfile('p3')
    .withExifMerge({ IFD3: { GPSMapDatum: 'at home' } })
    .withXmp('<x:xmpmeta xmlns:x="adobe:ns:meta/">at home</x:xmpmeta>')
  const video = createVideo('at home')
  const files = { mp4: video } as Record<string, Buffer<ArrayBuffer>>
  for (const kind of ['jpeg', 'png', 'webp'] as const) {
    // Some phones append a video to a photo.
    files[kind] = Buffer.concat([await photo.toFormat(kind).toBuffer(), video])
  }

  for (const [kind, before] of Object.entries(files)) {
    const address = await uploadFile(backend.url, accessToken, before, `a.${kind}`)
    const after = Buffer.from(await (await fetch(address)).arrayBuffer())
    expect([kind, before.includes('at home'), after.includes('at home')]).toEqual([kind, true, false])
    if (kind === 'mp4') {
      expect(after.toString('latin1')).toContain('pictures\0\0\0\0\0\0\0more')
      continue
    }
    const looks = async (file: Buffer) => {
      const { orientation, icc } = await sharp(file).metadata()
      return { orientation, icc, pixels: await sharp(file).raw().toBuffer() }
    }
    expect(await looks(after)).toEqual(await looks(before))
    expect((await looks(after)).orientation).toBe(6)
  }
  await backend.stop()
})

test('removes a photo together with the last record that uses it, and all files of a user with the account', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const dataDir = createDataDir()
  const first = await startBackend(dataDir)
  const { accessToken: token } = await first.signIn('13812345678')
  const call = (path: string, body: object, method = 'POST') =>
    first.call(`/app-api/${path}`, { token, body, method }).then(({ data }) => data)
  const [shared, avatar, unsent] = await Promise.all(
    ['shared', 'avatar', 'unsent'].map((content) => uploadFile(first.url, token, picture, `${content}.jpg`)),
  )
  const petId = await call('pet/pet/create', { name: '年糕', catatoryId: 5, varietyId: 501, type: 1, avatar: shared })
  const albumId = await call('pet/album/create', { petId, title: '海边' })
  const photoId = await call('pet/photos/create', { albumId, photoUrl: shared })
  await call('member/user/update', { avatar }, 'PUT')
  await call(`pet/photos/delete?id=${photoId}`, {}, 'DELETE')
  await first.stop()

  // Records that were saved before the restart count too.
  const next = await startBackend(dataDir)
  const there = async () => {
    const replies = await Promise.all([shared, avatar, unsent].map((url) => next.send(new URL(url!).pathname)))
    return Promise.all(replies.map(async (reply) => (await reply.text()).startsWith('GIF')))
  }
  expect(await there()).toEqual([true, true, true])
  await next.call('/app-api/pet/pet/delete?id=' + petId, { token, body: {}, method: 'DELETE' })
  await expect.poll(there).toEqual([false, true, true])
  await next.call('/app-api/member/user/delete', { token, body: {}, method: 'PUT' })
  await expect.poll(there).toEqual([false, false, false])
  expect(readdirSync(join(dataDir, 'files')).filter((name) => name.endsWith('.jpg'))).toEqual([])
  await next.stop()
})

test('removes unused files of users after a month and pictures for guests after a day, but none if records were lost', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const dataDir = createDataDir()
  const first = await startBackend(dataDir)
  const { accessToken: token } = await first.signIn('13800000001')
  const sent = ['named', 'forgotten', 'unsent'].map((content) =>
    uploadFile(first.url, token, picture, `${content}.jpg`),
  )
  const [named, ...others] = (await Promise.all(sent)).map((url) => basename(url!))
  const drawing = await saveGeneratedFile(dataDir, Buffer.from(picture), 'png')
  await first.call('/app-api/member/user/update', { token, body: { avatar: `/api/files/${named}` }, method: 'PUT' })
  await first.stop()

  const paths = [named!, ...others, drawing].map((name) => buildFilePath(dataDir, name))
  for (const [place, days] of [31, 31, 29, 2].entries()) {
    const then = Date.now() / 1000 - days * 86_400
    utimesSync(paths[place]!, then, then)
  }
  const left = () => paths.map((path) => existsSync(path))
  const damaged = join(dataDir, 'records.db.damaged-1')
  writeFileSync(damaged, '')
  await (await startBackend(dataDir)).stop()
  expect(left()).toEqual([true, true, true, true])
  rmSync(damaged)
  const next = await startBackend(dataDir)
  await expect.poll(left).toEqual([true, false, true, false])
  await next.stop()
})

test('limits the uploads of a user in a day, also simultaneous ones, and reads the rest of a failed upload', async () => {
  for (const kind of ['log', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
  const dataDir = createDataDir()
  const store = new Store(dataDir)
  const sent = store.open(defineDailyLimit('sentBytes'))
  const most = 2 * 1024 ** 3
  sent.add({ id: 1, count: most - 1, since: Date.now() })
  sent.add({ id: 3, count: most - 1e7, since: Date.now() })
  await store.close()
  const backend = await startBackend(dataDir)
  const { owner, guest, stranger } = await backend.signInSampleUsers()
  // Incomplete uploads count only with the bytes that have arrived.
  const broken = request(`${backend.url}/api/app-api/infra/file/upload`, {
    method: 'POST',
    headers: { authorization: guest, 'content-type': 'multipart/form-data; boundary=line', 'content-length': 9e7 },
  })
  broken.on('error', () => {}).write('--line\r\n')
  await expect.poll(() => uploadFile(backend.url, guest, picture, 'a')).toBeNull()
  broken.destroy()
  await expect.poll(() => uploadFile(backend.url, guest, picture, 'a')).toBeTruthy()
  const atOnce = await Promise.all(['a', 'b', 'c'].map((name) => uploadFile(backend.url, owner, picture, name)))
  expect(atOnce.filter((address) => address)).toHaveLength(1)
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  const call = (authorization: string, path: string, body?: Buffer) =>
    new Promise<string>((resolve, reject) => {
      const headers = { authorization, 'content-type': 'multipart/form-data; boundary=line' }
      const sending = request(`${backend.url}/api/app-api/${path}`, { agent, headers, method: body ? 'POST' : 'GET' })
      sending.on('error', reject).on('response', async (reply) => resolve(JSON.parse(await text(reply)).msg))
      sending.end(body)
    })
  const start = '--line\r\ncontent-disposition: form-data; name="file"; filename="a.mp4"\r\n\r\n'
  const video = Buffer.concat([Buffer.from(start), Buffer.alloc(20_000_000)])
  expect(await call(owner, 'infra/file/upload', video)).toContain('明天可以继续')

  rmSync(join(dataDir, 'files'), { recursive: true })
  expect(await call(stranger, 'infra/file/upload', video)).toBe('系统异常')
  expect(await call(stranger, 'member/user/get')).toBe('')
  agent.destroy()
  await backend.stop()
})

test("returns a small upright version of a photo, or the original if it can't be read", async () => {
  const backend = await startBackend()
  const { accessToken } = await backend.signIn('13800000001')
  const upload = async (...file: [Uint8Array<ArrayBuffer>, string]) =>
    (await uploadFile(backend.url, accessToken, ...file)).replace('/files/', '/files/small/')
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

  const half = photo.subarray(0, photo.length / 2)
  const { byteLength } = await (await fetch(await upload(new Uint8Array(half), 'half.jpg'))).arrayBuffer()
  expect(byteLength).toBe(half.length)
  await backend.stop()
})

/** Creates a readable JPEG with this number of empty segments. */
const createSegmentedPicture = async (count: number) => {
  const whole = await sharp(blue).jpeg().toBuffer()
  const pieces = Buffer.alloc(4 * count, 'ffe10002', 'hex')
  return new Uint8Array(Buffer.concat([whole.subarray(0, 2), pieces, whole.subarray(2)]))
}

test.each<[string, Uint8Array<ArrayBuffer> | string, string, boolean]>([
  ['a picture', picture, 'a.jpg', true],
  ['a picture with 100 segments', await createSegmentedPicture(100), 'a.jpg', true],
  [
    'a picture with so many segments that they would fill the memory',
    await createSegmentedPicture(20_000),
    'a.jpg',
    false,
  ],
  ['a damaged picture', 'no picture', 'a.jpg', false],
  ['a damaged HEIF picture', 'no picture', 'a.heif', false],
  ['an empty file', '', 'a.pdf', false],
  ['any other file', 'no picture', 'a.pdf', true],
])('accepts only files that can be opened: %s', async (_, content, name, counts) => {
  const backend = await startBackend()
  const { accessToken } = await backend.signIn('13800000001')
  expect(!!(await uploadFile(backend.url, accessToken, content, name))).toBe(counts)
  await backend.stop()
})
