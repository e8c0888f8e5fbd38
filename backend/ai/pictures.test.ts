import { once } from 'node:events'
import { request } from 'node:http'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createDataDir, startBackend } from '../testing'

const START = '/app-api/pet/space/img2img-async'
const AGENT = '/app-api/pet/coze/get-agent'
const MB = 1024 * 1024

let backend: Awaited<ReturnType<typeof startBackend>>
let tokens: Awaited<ReturnType<typeof backend.signInSampleUsers>>
const dataDir = createDataDir()
beforeAll(async () => {
  backend = await startBackend(dataDir)
  tokens = await backend.signInSampleUsers()
})
beforeEach(() => backend.callTestRoute('pictures', { time: 0 }))
afterAll(() => backend.stop())

const createPhoto = (background: string) =>
  sharp({ create: { width: 640, height: 480, channels: 3, background } })
    .jpeg()
    .toBuffer()

async function send(path: string, file: Uint8Array, headers: Record<string, string> = {}) {
  const body = new FormData()
  body.append('file', new Blob([new Uint8Array(file)], { type: 'image/jpeg' }), 'a.jpg')
  const reply = await fetch(`${backend.url}/api${path}`, { method: 'POST', headers, body })
  return { ...(await reply.json()), allowed: reply.headers.get('access-control-allow-origin') }
}
const startCartoon = async (background: string) =>
  (await send(START, await createPhoto(background), { authorization: tokens.owner })).data as number
const getTask = (id: number, token = tokens.owner) => backend.call(`/app-api/pet/space/img-task/${id}`, { token })
const waitUntilFinished = (id: number) => expect.poll(async () => (await getTask(id)).data.status).not.toBe('RUNNING')

/** Returns the colour in the middle of a picture. */
async function getColour(url: string) {
  const picture = await (await fetch(url)).arrayBuffer()
  const middle = sharp(picture).resize(9, 9).extract({ left: 4, top: 3, width: 1, height: 1 })
  return [...(await middle.removeAlpha().raw().toBuffer())]
}

test('draws a cartoon from a photo, also if the backend restarts in between, and shows it only to its owner', async () => {
  const red = await startCartoon('#d03020')
  await waitUntilFinished(red)
  await backend.callTestRoute('pictures', { time: 3000 })
  const blue = await startCartoon('#2040d0')
  expect((await getTask(blue)).data.status).toBe('RUNNING')
  await backend.stop()
  backend = await startBackend(dataDir)
  await waitUntilFinished(blue)

  const [r1, , b1] = await getColour((await getTask(red)).data.imageUrl)
  const [r2, , b2] = await getColour((await getTask(blue)).data.imageUrl)
  expect(r1! - b1!).toBeGreaterThan(100)
  expect(b2! - r2!).toBeGreaterThan(100)
  expect((await getTask(red, tokens.stranger)).code).toBe(404)
})

test('refuses an unreadable file at once, and returns the reason if drawing fails', async () => {
  const refusal = await send(START, new TextEncoder().encode('ftypheic'), { authorization: tokens.owner })
  expect(refusal.msg).toBe('无法读取这张照片，请换一张 JPG 或 PNG')
  await backend.callTestRoute('pictures', { time: 0, failure: '画师休息了' })
  const id = await startCartoon('#d03020')
  await waitUntilFinished(id)
  expect((await getTask(id)).data).toMatchObject({ status: 'FAIL', errorMessage: '画师休息了' })
})

const createPlainPicture = (side: number) =>
  sharp({ create: { width: side, height: side, channels: 3, background: '#d03020' } })

test.each([
  ['an SVG', () => Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect /></svg>')],
  ['an AVIF', () => createPlainPicture(9).avif().toBuffer()],
  ['a small file with 64 million pixels', () => createPlainPicture(8000).toColourspace('b-w').png().toBuffer()],
  [
    'a large progressive JPEG, which may have a thousand layers',
    () => createPlainPicture(4100).jpeg({ progressive: true }).toBuffer(),
  ],
  [
    'a photo with more metadata than picture',
    async () =>
      Buffer.concat([
        Buffer.from(`ffd8${'ffe10002'.repeat(11_000)}`, 'hex'),
        await createPlainPicture(9).jpeg().toBuffer(),
      ]),
  ],
])('refuses %s, because it could take all memory or minutes', async (_, createFile) => {
  const file = await createFile()
  const headers = { authorization: tokens.owner }
  for (const path of [START, AGENT]) expect((await send(path, file, headers)).msg).toMatch('无法读取这张照片')
  expect((await send('/app-api/infra/file/upload', file, headers)).msg).toMatch('图片打不开')
})

test('deletes stickers together with the account of their user', async () => {
  const { accessToken: token } = await backend.signIn('13812345678')
  const photo = await createPhoto('#d03020')
  const { data } = await send('/app-api/pet/coze/get-agent-img', photo, { authorization: token })
  const countAvailableFiles = async () => {
    const replies = await Promise.all((data as string[]).map((url) => fetch(url)))
    return replies.filter(({ headers }) => headers.get('content-type') === 'image/jpeg').length
  }
  expect(await countAvailableFiles()).toBe(9)
  await backend.call('/app-api/member/user/delete', { token, method: 'PUT', body: {} })
  await expect.poll(countAvailableFiles).toBe(0)
})

test('lets other websites request stickers, but only one at a time and without large files', async () => {
  const foreignHeaders = { origin: 'https://other.example', 'sec-fetch-site': 'cross-site' }
  const photo = await createPhoto('#d03020')
  const [first, second] = await Promise.all([send(AGENT, photo, foreignHeaders), send(AGENT, photo, foreignHeaders)])
  const [finishedReply, refusedReply] = first.code === 0 ? [first, second] : [second, first]
  expect(refusedReply).toMatchObject({ msg: '正在为别人生成，请稍后再试', allowed: '*' })
  expect(finishedReply.allowed).toBe('*')
  const links = [...finishedReply.data.matchAll(/\d\. \*\*【(.+?)】\*\*配文：.+?下载链接：\[点击查看\]\((.+?)\)/g)]
  expect(links).toHaveLength(9)
  expect((await fetch(links[8]![2])).headers.get('access-control-allow-origin')).toBe('*')

  expect((await send(AGENT, new Uint8Array(10 * MB + 1), foreignHeaders)).msg).toBe('图片大小不能超过 10MB')
  expect((await send(START, photo, { ...foreignHeaders, authorization: tokens.owner })).code).toBe(403)
})

test('accepts at most three unfinished uploads from a client, and a new one when one of them is cancelled', async () => {
  const photo = await createPhoto('#d03020')
  const headers = { 'content-type': 'multipart/form-data; boundary=x', 'content-length': 5000, expect: '100-continue' }
  const slowRequests = Array.from({ length: 3 }, () =>
    request(`${backend.url}/api${AGENT}`, { method: 'POST', headers }).on('error', () => {}),
  )
  await Promise.all(slowRequests.map((call) => once(call, 'continue')))
  for (const call of slowRequests)
    call.write('--x\r\nContent-Disposition: form-data; name="file"; filename="a.jpg"\r\n\r\nthe beginning of it')
  expect((await send(AGENT, photo)).msg).toBe('之前的照片还在处理，请稍后再试')
  slowRequests[0]!.destroy()
  await expect.poll(async () => (await send(AGENT, photo)).code).toBe(0)
  for (const call of slowRequests) call.destroy()
})
