import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { hideToast, overlays } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { createPhotoFile } from '../../testing/photo'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../testing/mount'
import PetCartoonPage from './PetCartoonPage.vue'

const RECORD = 'pet_img2img_current_task_3'
const UPLOAD = 'POST /app-api/pet/space/img2img-async'
const task = (id: number) => `GET /app-api/pet/space/img-task/${id}`
const drawn = (imageUrl: string) => ({ code: 0, data: { status: 'SUCCESS', imageUrl } })
const RUNNING = { code: 0, data: { status: 'RUNNING' } }

/** An answer that comes when the test says so. */
function later() {
  let answer!: (reply: unknown) => void
  const reply = new Promise((resolve) => (answer = resolve))
  return { reply: () => reply, answer }
}

beforeEach(() => {
  vi.useFakeTimers()
  hideToast()
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: { id: 1, nickname: '', avatar: '', mobile: '' } })
  simulatedPhone.picks = [createPhotoFile('cat.jpg')]
})
afterEach(() => {
  simulatedPhone.picks = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Some answers take real time. */
const soon = (check: () => void) =>
  vi.waitFor(async () => {
    await pass()
    check()
  })
const pass = (milliseconds = 50) => vi.advanceTimersByTimeAsync(milliseconds)
async function open(answers: Record<string, unknown>) {
  const pet = { code: 0, data: { id: 3, name: '年糕', creator: 1 } }
  const calls = stubBackend({ 'GET /app-api/pet/pet/get': pet, ...answers })
  const { host } = mountPage(PetCartoonPage, '/pagesD/pet/img2img/img2img?petId=3')
  await pass()
  return { host, asked: () => calls.filter(({ path }) => path.includes('img-task')).map(({ path }) => path.at(-1)) }
}
const buttonOf = (text: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent!.includes(text))

/** A quick second tap would not count. */
const UNHURRIED = 500
async function draw() {
  buttonOf('上传宠物照片')?.click()
  await soon(() => expect(buttonOf('生成卡通形象')).toBeTruthy())
  await pass(UNHURRIED)
  await tapButton('生成卡通形象')
  await pass()
}
async function cancel() {
  await pass(UNHURRIED)
  await tapButton('取消生成')
  await pass(UNHURRIED)
  await tapButton('取消生成')
  await pass(UNHURRIED)
}

test('what comes late of a drawing that was given up changes nothing', async () => {
  const [upload, first] = [later(), later()]
  const uploads = [upload.reply, () => ({ code: 0, data: 1 }), () => ({ code: 0, data: 2 })]
  const { host, asked } = await open({
    [UPLOAD]: () => uploads.shift()!(),
    [task(1)]: first.reply,
    [task(2)]: RUNNING,
  })
  // Cancelled while the photo is on its way …
  await draw()
  await cancel()
  upload.answer({ code: 0, data: 9 })
  await pass(5000)
  expect([storage.get(RECORD), asked()]).toEqual([undefined, []])
  // … and while an answer is.
  await draw()
  await pass(5000)
  await cancel()
  await draw()
  first.answer(drawn('https://a.cn/old.png'))
  await pass(4000)
  expect(host.textContent).toContain('AI 正在分析图片')
  // The next question waits for the last answer.
  expect(asked()).toEqual(['1', '2', '2'])
})

test('a photo of which nothing can be drawn makes room for another one', async () => {
  const refusal = { code: 0, data: { status: 'FAIL', errorMessage: '请换一张 JPG 或 PNG' } }
  const { host } = await open({ [UPLOAD]: { code: 0, data: 1 }, [task(1)]: refusal })
  await draw()
  await soon(() => expect(host.textContent).toContain('请换一张 JPG 或 PNG'))
  await pass(UNHURRIED)
  await tapButton('重新选择')
  await soon(() => expect(buttonOf('生成卡通形象')).toBeTruthy())
  expect(host.textContent).not.toContain('请换一张 JPG 或 PNG')
})

test('who leaves while the photo is on its way finds the drawing under way at the next visit', async () => {
  const upload = later()
  const { asked } = await open({ [UPLOAD]: upload.reply })
  await draw()
  unmountAll()
  upload.answer({ code: 0, data: 7 })
  await soon(() => expect(storage.get(RECORD)).toMatchObject({ taskId: 7, petId: '3', userId: 1 }))
  await pass(10_000)
  expect(asked()).toEqual([])
  const next = await open({ [task(7)]: drawn('["https://a.cn/new.png"]') })
  const picture = () => next.host.querySelector('[alt=年糕的卡通形象]')?.getAttribute('src')
  await soon(() => expect(picture()).toBe('https://a.cn/new.png'))
})

test.each<[what: string, record: object, answer: unknown, shows: string, stays: boolean]>([
  ['a finished one is there', {}, drawn('https://a.cn/1.png'), '确认保存', true],
  [
    'a failed one says why, once',
    {},
    { code: 0, data: { status: 'FAIL', errorMessage: '没有宠物' } },
    '没有宠物',
    false,
  ],
  ['one that nobody knows any more is forgotten', {}, { code: 404, msg: '任务不存在' }, '找不到了', false],
  ['without a network it is still under way', {}, new Error('offline'), '99% 预计还需 0 秒', true],
  ['the one of another user is not shown', { userId: 2 }, drawn('https://a.cn/1.png'), '点击上传宠物照片', true],
])('a drawing of an earlier visit: %s', async (_, record, answer, shows, stays) => {
  storage.set(RECORD, {
    taskId: 5,
    petId: 3,
    userId: 1,
    status: 'RUNNING',
    createTime: Date.now() - 200_000,
    ...record,
  })
  const { host } = await open({ [task(5)]: answer })
  await soon(() => expect(host.textContent!.replace(/\s+/g, ' ')).toContain(shows))
  expect(storage.get(RECORD) !== undefined).toBe(stays)
  if (stays) return
  // Its photo is gone.
  await pass(UNHURRIED)
  await tapButton('重试生成')
  expect(overlays.toast?.title).toContain('重新选择')
  expect(host.textContent).toContain('点击上传宠物照片')
})
