/*
 * Takes the page that draws a cartoon from a pet photo through upload, status requests, cancelling
 * and a later visit. The backend is stubbed and the clock is fake, so a test decides what happens
 * before a reply arrives. The helpers open the page and tap through the start or the cancelling of
 * a drawing. The task stored under one key links the visits: a test either lets the page write it
 * or puts it there before opening the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { hideToast, overlays } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { createPhotoFile } from '../../testing/photo'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../testing/mount'
import PetCartoonPage from './PetCartoonPage.vue'

const TASK_KEY = 'pet_img2img_current_task_3'
const UPLOAD = 'POST /app-api/pet/space/img2img-async'
const getTaskEndpoint = (id: number) => `GET /app-api/pet/space/img-task/${id}`
const createSuccessReply = (imageUrl: string) => ({ code: 0, data: { status: 'SUCCESS', imageUrl } })
const RUNNING = { code: 0, data: { status: 'RUNNING' } }

/** Creates a reply that the backend only sends when the test calls `sendReply`. */
function createPendingReply() {
  // The promise runs its callback at once, so this is assigned before the function returns.
  let sendReply!: (reply: unknown) => void
  const reply = new Promise((resolve) => (sendReply = resolve))
  return { reply: () => reply, sendReply }
}

beforeEach(() => {
  // This also fakes the date, so stored creation times and the page's timers follow the same
  // clock.
  vi.useFakeTimers()
  hideToast()
  // User 1 is also the creator of the stubbed pet and the owner in the stored tasks, except where
  // a test changes it.
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: { id: 1, nickname: '', avatar: '', mobile: '' } })
  simulatedPhone.picks = [createPhotoFile('cat.jpg')]
})
afterEach(() => {
  simulatedPhone.picks = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Some replies need real time, not only the fake timers. */
const waitUntilPasses = (check: () => void) =>
  vi.waitFor(async () => {
    // Every try moves the clock on by 50 ms, so the page's own timers keep firing during the wait.
    await advanceTime()
    check()
  })
const advanceTime = (milliseconds = 50) => vi.advanceTimersByTimeAsync(milliseconds)
async function openPage(replies: Record<string, unknown>) {
  const pet = { code: 0, data: { id: 3, name: '年糕', creator: 1 } }
  // The test's replies come last and can therefore replace the one for the pet.
  const calls = stubBackend({ 'GET /app-api/pet/pet/get': pet, ...replies })
  const { host } = mountPage(PetCartoonPage, '/pagesD/pet/img2img/img2img?petId=3')
  await advanceTime()
  return {
    host,
    // Takes only the last character of the path, so task ids in these tests must have a single
    // digit: 12 would be read as 2.
    getQueriedTasks: () => calls.filter(({ path }) => path.includes('img-task')).map(({ path }) => path.at(-1)),
  }
}
const findButton = (text: string) =>
  [...document.querySelectorAll('button')].find((button) => button.textContent!.includes(text))

/** Pause between two taps, because the page ignores the second of two quick ones. */
const TAP_PAUSE_MS = 500
async function startDrawing() {
  // Does nothing if there is no upload button, for example because a photo is still selected after
  // cancelling.
  findButton('上传宠物照片')?.click()
  await waitUntilPasses(() => expect(findButton('生成卡通形象')).toBeTruthy())
  await advanceTime(TAP_PAUSE_MS)
  await tapButton('生成卡通形象')
  await advanceTime()
}
/**
 * Cancelling takes two taps on a button with this text. The pauses keep the page from ignoring a
 * tap as too quick, including the first tap of whatever follows.
 */
async function cancelDrawing() {
  await advanceTime(TAP_PAUSE_MS)
  await tapButton('取消生成')
  await advanceTime(TAP_PAUSE_MS)
  await tapButton('取消生成')
  await advanceTime(TAP_PAUSE_MS)
}

test('ignores late replies for a cancelled drawing', async () => {
  const [upload, first] = [createPendingReply(), createPendingReply()]
  // One reply for each start below, in this order: the first is held back, the others create tasks
  // 1 and 2.
  const uploads = [upload.reply, () => ({ code: 0, data: 1 }), () => ({ code: 0, data: 2 })]
  const { host, getQueriedTasks } = await openPage({
    [UPLOAD]: () => uploads.shift()!(),
    [getTaskEndpoint(1)]: first.reply,
    [getTaskEndpoint(2)]: RUNNING,
  })
  // Cancel while the photo is being uploaded.
  await startDrawing()
  await cancelDrawing()
  // If the page still accepted this late reply, task 9 would be stored and queried.
  upload.sendReply({ code: 0, data: 9 })
  await advanceTime(5000)
  expect([storage.get(TASK_KEY), getQueriedTasks()]).toEqual([undefined, []])
  // Cancel while a request for the task's status is running.
  await startDrawing()
  // By now the status request for task 1 is waiting for its held-back reply.
  await advanceTime(5000)
  await cancelDrawing()
  await startDrawing()
  // Task 2 is running when task 1 reports success, so the old picture must not replace the
  // progress text.
  first.sendReply(createSuccessReply('https://a.cn/old.png'))
  await advanceTime(4000)
  expect(host.textContent).toContain('AI 正在分析图片')
  // The next request is only sent after the reply to the previous one.
  expect(getQueriedTasks()).toEqual(['1', '2', '2'])
})

test('lets the user choose another photo after the AI has refused one', async () => {
  const refusal = { code: 0, data: { status: 'FAIL', errorMessage: '请换一张 JPG 或 PNG' } }
  const { host } = await openPage({ [UPLOAD]: { code: 0, data: 1 }, [getTaskEndpoint(1)]: refusal })
  await startDrawing()
  await waitUntilPasses(() => expect(host.textContent).toContain('请换一张 JPG 或 PNG'))
  await advanceTime(TAP_PAUSE_MS)
  await tapButton('重新选择')
  // Choosing again picks the simulated photo anew, so the page is ready to draw without a further
  // tap.
  await waitUntilPasses(() => expect(findButton('生成卡通形象')).toBeTruthy())
  expect(host.textContent).not.toContain('请换一张 JPG 或 PNG')
})

test('continues a drawing at the next visit if the user has left during the upload', async () => {
  const upload = createPendingReply()
  const { getQueriedTasks } = await openPage({ [UPLOAD]: upload.reply })
  await startDrawing()
  // The page is gone before the upload is answered, yet the task id has to be stored or the
  // drawing would be lost.
  unmountAll()
  upload.sendReply({ code: 0, data: 7 })
  await waitUntilPasses(() => expect(storage.get(TASK_KEY)).toMatchObject({ taskId: 7, petId: '3', userId: 1 }))
  await advanceTime(10_000)
  // A closed page must not go on asking for the status, even after ten seconds.
  expect(getQueriedTasks()).toEqual([])
  // Here the image address arrives as the JSON text of a list, and the page has to show its single
  // entry.
  const next = await openPage({ [getTaskEndpoint(7)]: createSuccessReply('["https://a.cn/new.png"]') })
  const picture = () => next.host.querySelector('[alt=年糕的卡通形象]')?.getAttribute('src')
  await waitUntilPasses(() => expect(picture()).toBe('https://a.cn/new.png'))
})

// Each row changes the stored task, sets the reply to its status request, and names the text to
// expect and whether the task stays stored. A failed connection must not delete it, and neither
// must a visit by a different user.
test.each<[what: string, record: object, reply: unknown, expectedText: string, isKept: boolean]>([
  ['shows a finished one', {}, createSuccessReply('https://a.cn/1.png'), '确认保存', true],
  [
    'shows once why it has failed',
    {},
    { code: 0, data: { status: 'FAIL', errorMessage: '没有宠物' } },
    '没有宠物',
    false,
  ],
  ['forgets one that the backend does not know', {}, { code: 404, msg: '任务不存在' }, '找不到了', false],
  ['keeps waiting without a network', {}, new Error('offline'), '99% 预计还需 0 秒', true],
  ['hides the one of another user', { userId: 2 }, createSuccessReply('https://a.cn/1.png'), '点击上传宠物照片', true],
])('restores a drawing of an earlier visit: %s', async (_, record, answer, expectedText, isKept) => {
  // Has to be stored before the page opens. The task is 200 seconds old, which uses up the
  // estimated time, so the row without a network expects 99% and 0 seconds.
  storage.set(TASK_KEY, {
    taskId: 5,
    petId: 3,
    userId: 1,
    status: 'RUNNING',
    createTime: Date.now() - 200_000,
    ...record,
  })
  const { host } = await openPage({ [getTaskEndpoint(5)]: answer })
  // Line breaks and indentation between elements are reduced to single spaces, so that text spread
  // over several elements can be compared.
  await waitUntilPasses(() => expect(host.textContent!.replace(/\s+/g, ' ')).toContain(expectedText))
  expect(storage.get(TASK_KEY) !== undefined).toBe(isKept)
  if (isKept) return
  // The photo of the earlier visit no longer exists.
  await advanceTime(TAP_PAUSE_MS)
  // With no photo left to send again, retrying has to lead back to the choice of a photo.
  await tapButton('重试生成')
  expect(overlays.toast?.title).toContain('重新选择')
  expect(host.textContent).toContain('点击上传宠物照片')
})
