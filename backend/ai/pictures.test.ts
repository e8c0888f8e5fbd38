import { once } from 'node:events'
import { request } from 'node:http'
import sharp from 'sharp'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { newDataDir, startBackend } from '../testing'

const START = '/app-api/pet/space/img2img-async'
const AGENT = '/app-api/pet/coze/get-agent'
const MB = 1024 * 1024

let backend: Awaited<ReturnType<typeof startBackend>>
let tokens: Awaited<ReturnType<typeof backend.signInSamples>>
const dataDir = newDataDir()
beforeAll(async () => {
  backend = await startBackend(dataDir)
  tokens = await backend.signInSamples()
})
beforeEach(() => backend.control('pictures', { time: 0 }))
afterAll(() => backend.stop())

const photoOf = (background: string) =>
  sharp({ create: { width: 640, height: 480, channels: 3, background } })
    .jpeg()
    .toBuffer()

async function send(path: string, file: Uint8Array, headers: Record<string, string> = {}) {
  const body = new FormData()
  body.append('file', new Blob([new Uint8Array(file)], { type: 'image/jpeg' }), 'a.jpg')
  const reply = await fetch(`${backend.url}/api${path}`, { method: 'POST', headers, body })
  return { ...(await reply.json()), allowed: reply.headers.get('access-control-allow-origin') }
}
const start = async (background: string) =>
  (await send(START, await photoOf(background), { authorization: tokens.owner })).data as number
const look = (id: number, token = tokens.owner) => backend.call(`/app-api/pet/space/img-task/${id}`, { token })
const ended = (id: number) => expect.poll(async () => (await look(id)).data.status).not.toBe('RUNNING')

/** The colour in the middle of a picture that the backend shows. */
async function colourOf(url: string) {
  const picture = await (await fetch(url)).arrayBuffer()
  const middle = sharp(picture).resize(9, 9).extract({ left: 4, top: 3, width: 1, height: 1 })
  return [...(await middle.removeAlpha().raw().toBuffer())]
}

test('a cartoon is drawn from the photo that was sent, also when the backend stops meanwhile, and only for its owner', async () => {
  const red = await start('#d03020')
  await ended(red)
  await backend.control('pictures', { time: 3000 })
  const blue = await start('#2040d0')
  expect((await look(blue)).data.status).toBe('RUNNING')
  await backend.stop()
  backend = await startBackend(dataDir)
  await ended(blue)

  const [r1, , b1] = await colourOf((await look(red)).data.imageUrl)
  const [r2, , b2] = await colourOf((await look(blue)).data.imageUrl)
  expect(r1! - b1!).toBeGreaterThan(100)
  expect(b2! - r2!).toBeGreaterThan(100)
  expect((await look(red, tokens.stranger)).code).toBe(404)
})

test('a file that is no readable picture is refused at once; a failure is told with its reason', async () => {
  const refusal = await send(START, new TextEncoder().encode('ftypheic'), { authorization: tokens.owner })
  expect(refusal.msg).toBe('无法读取这张照片，请换一张 JPG 或 PNG')
  await backend.control('pictures', { time: 0, failure: '画师休息了' })
  const id = await start('#d03020')
  await ended(id)
  expect((await look(id)).data).toMatchObject({ status: 'FAIL', errorMessage: '画师休息了' })
})

const plain = (side: number) => sharp({ create: { width: side, height: side, channels: 3, background: '#d03020' } })

test.each([
  ['a drawing', () => Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect /></svg>')],
  ['an AVIF', () => plain(9).avif().toBuffer()],
  ['a few kB that unfold into 64 million pixels', () => plain(8000).toColourspace('b-w').png().toBuffer()],
  ['a large photo that may have a thousand layers', () => plain(4100).jpeg({ progressive: true }).toBuffer()],
  [
    'a photo with more notes than picture',
    async () =>
      Buffer.concat([Buffer.from(`ffd8${'ffe10002'.repeat(11_000)}`, 'hex'), await plain(9).jpeg().toBuffer()]),
  ],
])('%s is not even read: a small one can take all memory, or minutes', async (_, draw) => {
  const file = await draw()
  const headers = { authorization: tokens.owner }
  for (const path of [START, AGENT]) expect((await send(path, file, headers)).msg).toMatch('无法读取这张照片')
  expect((await send('/app-api/infra/file/upload', file, headers)).msg).toMatch('图片打不开')
})

test('stickers go with the account of whoever had them made', async () => {
  const { accessToken: token } = await backend.signIn('13812345678')
  const photo = await photoOf('#d03020')
  const { data } = await send('/app-api/pet/coze/get-agent-img', photo, { authorization: token })
  const areThere = async () => {
    const replies = await Promise.all((data as string[]).map((url) => fetch(url)))
    return replies.filter(({ headers }) => headers.get('content-type') === 'image/jpeg').length
  }
  expect(await areThere()).toBe(9)
  await backend.call('/app-api/member/user/delete', { token, method: 'PUT', body: {} })
  await expect.poll(areThere).toBe(0)
})

test('other sites may ask for stickers and for nothing else, one at a time and not with large files', async () => {
  const foreign = { origin: 'https://other.example', 'sec-fetch-site': 'cross-site' }
  const photo = await photoOf('#d03020')
  const [first, second] = await Promise.all([send(AGENT, photo, foreign), send(AGENT, photo, foreign)])
  const [done, refused] = first.code === 0 ? [first, second] : [second, first]
  expect(refused).toMatchObject({ msg: '正在为别人生成，请稍后再试', allowed: '*' })
  expect(done.allowed).toBe('*')
  const links = [...done.data.matchAll(/\d\. \*\*【(.+?)】\*\*配文：.+?下载链接：\[点击查看\]\((.+?)\)/g)]
  expect(links).toHaveLength(9)
  expect((await fetch(links[8]![2])).headers.get('access-control-allow-origin')).toBe('*')

  expect((await send(AGENT, new Uint8Array(10 * MB + 1), foreign)).msg).toBe('图片大小不能超过 10MB')
  expect((await send(START, photo, { ...foreign, authorization: tokens.owner })).code).toBe(403)
})

test('a photo that never comes whole keeps nobody from stickers, but nobody has more than three on the way', async () => {
  const photo = await photoOf('#d03020')
  const headers = { 'content-type': 'multipart/form-data; boundary=x', 'content-length': 5000, expect: '100-continue' }
  const slow = Array.from({ length: 3 }, () =>
    request(`${backend.url}/api${AGENT}`, { method: 'POST', headers }).on('error', () => {}),
  )
  await Promise.all(slow.map((call) => once(call, 'continue')))
  for (const call of slow)
    call.write('--x\r\nContent-Disposition: form-data; name="file"; filename="a.jpg"\r\n\r\nthe beginning of it')
  expect((await send(AGENT, photo)).msg).toBe('之前的照片还在处理，请稍后再试')
  slow[0]!.destroy()
  await expect.poll(async () => (await send(AGENT, photo)).code).toBe(0)
  for (const call of slow) call.destroy()
})
