import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import type { MessageRecord } from '../app/data/chat/message'
import { backend, waitToAvoidDoubleTap, createPhone } from './phone'

const XIAOLIN = '13800000001'
const CHATS = '/app-api/pet/chat/conversations'
/**
 * Duration of the test with random events, in seconds. With `STORM=600 npx vitest run --project walks chat` it runs for
 * ten minutes.
 */
const STORM_SECONDS = Number(process.env.STORM ?? 20)

/** A message of a chat, with the id that it has in the app. */
type Row = [id: string, text: string]

async function startChat(name: string) {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const { data: pets } = await backend.call('/app-api/pet/pet/page?pageNo=1&pageSize=50', { token })
  const pet = pets.list.find((one: { name: string }) => one.name === name)
  const { data: id } = await backend.call(CHATS, { token, body: { petId: pet.id, conversationType: 'SINGLE' } })
  return { id, pet }
}

async function sendMessage(page: Page, text: string) {
  await page.getByRole('textbox').fill(text)
  // A person types more slowly. Without this pause, the app would take the tap for the second half of a double tap.
  await waitToAvoidDoubleTap(page)
  await page.getByRole('button', { name: '发送', exact: true }).click()
}

/** Reads the messages that the page currently contains. Long chats only draw those near the screen. */
const readVisibleMessages = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll('.messages .row')].map((row): Row => [
      row.id.replace('msg-', ''),
      row.querySelector('.bubble')?.textContent?.trim() ?? '',
    ]),
  )

/** Scrolls through the whole chat and reads all its messages. */
async function readAllMessages(page: Page) {
  const rowsById = new Map<string, string>()
  const scroll = (distance: number) =>
    page.evaluate((by) => {
      const list = document.querySelector('.messages')!
      list.scrollTop += by
      return list.scrollTop
    }, distance)
  let position = await scroll(-1_000_000)
  for (let previousPosition = -1; previousPosition !== position; position = await scroll(400)) {
    previousPosition = position
    await page.waitForTimeout(60)
    for (const [id, text] of await readVisibleMessages(page)) rowsById.set(id, text)
  }
  return [...rowsById]
}

/** Reads all messages of a chat from the backend. */
async function readBackendMessages(id: number): Promise<Row[]> {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const list: MessageRecord[] = []
  for (let pageNo = 1, total = 1; list.length < total; pageNo++) {
    const { data } = await backend.call(`${CHATS}/${id}/messages?pageNo=${pageNo}&pageSize=100`, { token })
    list.push(...data.list)
    total = data.total
  }
  return list
    .reverse()
    .map((one: MessageRecord): Row => [
      (one.senderType === 'USER' && one.clientMessageId) || `msg_${one.id}`,
      one.messageType === 'TEXT' ? one.content.trim() : '',
    ])
}

test('a user chats with a cat, reads the chat again without a network, and nobody else can read it', async () => {
  const { id } = await startChat('年糕')
  const { page, phone } = await createPhone({ signedInAs: XIAOLIN })
  const answer = page.locator('.messages').getByText('先把罐头打开，再说别的。')
  await page.goto('/pages/chatList/chatList')
  await page.getByRole('button', { name: '年糕' }).first().click()
  await backend.callTestRoute('chat', { mobile: XIAOLIN, next: { text: '先把罐头打开，再说别的。' } })
  await sendMessage(page, '想我了吗？')
  await answer.waitFor()

  await page.evaluate(async () => {
    const picture = await (await fetch('/static/sample/moment/dinner.jpg')).blob()
    window.simulatedPhone!.picks = [new File([picture], 'dinner.jpg', { type: 'image/jpeg' })]
  })
  await page.getByRole('button', { name: '更多' }).click()
  await page.getByRole('button', { name: '相册' }).click()
  const readPictures = async () =>
    (await readBackendMessages(id)).filter(([name, text]) => name.startsWith('local_') && !text)
  await expect.poll(readPictures).toHaveLength(1)
  await page.getByRole('textbox').fill('还没写完')
  await page.goBack()
  await page.getByText('[草稿]').waitFor()

  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await phone.setOffline(true)
  await page.reload()
  await page.getByRole('button', { name: '年糕' }).first().click()
  await answer.waitFor()
  expect(await page.getByRole('textbox').inputValue()).toBe('还没写完')

  await phone.setOffline(false)
  const other = await backend.signIn('13800000009')
  await page.evaluate(
    ([token, user]) => {
      localStorage.setItem('access_token', JSON.stringify(token))
      localStorage.setItem('user_id', JSON.stringify(user))
    },
    [other.accessToken, other.userId],
  )
  await page.goto('/pages/chatList/chatList')
  await page.getByText('还没有聊天').or(page.getByText('暂无聊天')).first().waitFor()
  await page.goto(`/pagesF/message/chat?chatId=${id}`)
  await page.getByText('这个聊天或它的宠物已删除').waitFor()
  expect(await page.getByText('罐头').count()).toBe(0)
})

let backendProcess: ChildProcess | undefined
afterAll(() => void backendProcess?.kill('SIGKILL'))

/** Restarts the backend in a process of its own, so that the test can kill it at any moment. */
async function startBackendProcess() {
  const env = { ...process.env, CONTROL: '1', PORT: new URL(backend.url).port, DATA_DIR: backend.dataDir }
  const isRunning = () => fetch(backend.url).then(Boolean, () => false)
  async function start() {
    backendProcess = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], { env, stdio: 'ignore' })
    await expect.poll(isRunning).toBe(true)
  }
  async function kill() {
    const end = once(backendProcess!, 'exit')
    backendProcess!.kill('SIGKILL')
    await end
  }
  await backend.stop()
  await start()
  return { start, kill }
}

test(
  'phone and backend have the same messages in the end, whatever happens to app, network and backend during a chat',
  async () => {
    const { id, pet } = await startChat('可乐')
    const { page, phone } = await createPhone({ signedInAs: XIAOLIN })
    const backendProcessControl = await startBackendProcess()
    const control = (path: string, body: object) => backend.callTestRoute(path, body).catch(() => {})
    const planNextAnswer = (next: object) => control('chat', { mobile: XIAOLIN, next })
    const sentTexts: string[] = []
    const sendNumberedMessage = (text: string) =>
      sendMessage(page, sentTexts[sentTexts.push(`第${sentTexts.length + 1}句：${text}`) - 1]!)

    const events: Record<string, () => Promise<unknown>> = {
      ask: () => sendNumberedMessage('你在做什么？'),
      askAgain: () => sendNumberedMessage('饿了吗？'),
      cut: () => control('sockets', { drop: true }),
      async kill() {
        await backendProcessControl.kill()
        await page.waitForTimeout(Math.random() * 1500)
        await backendProcessControl.start()
      },
      hide: () => page.evaluate(() => window.simulatedPhone!.hideApp!()),
      show: () => page.evaluate(() => window.simulatedPhone!.showApp!()),
      offline: () => phone.setOffline(true),
      online: () => phone.setOffline(false),
      unasked: () => control('chat', { mobile: XIAOLIN, say: { petId: pet.id, text: '我自己想说的' } }),
      gaps: () => planNextAnswer({ gaps: true }),
      whole: () => planNextAnswer({ whole: true, twice: true }),
      async restart() {
        await phone.setOffline(false)
        await page.reload()
      },
    }
    const pastEvents: string[] = []
    // The user needs enough points for all messages. The app doesn't send refused messages again by itself.
    await control('chat', { mobile: XIAOLIN, points: 10_000 })
    await page.goto(`/pagesF/message/chat?chatId=${id}`)
    await page.getByText('可乐', { exact: true }).waitFor()
    for (const end = Date.now() + STORM_SECONDS * 1000; Date.now() < end;) {
      const names = Object.keys(events)
      const name = names[Math.floor(Math.random() * names.length)]!
      pastEvents.push(name)
      await events[name]!()
      await page.waitForTimeout(Math.random() * 900)
    }

    await phone.setOffline(false)
    await page.evaluate(() => window.simulatedPhone!.showApp!())
    const pollOptions = { timeout: 60_000, interval: 500, message: pastEvents.join(' ') }
    /** Returns the messages on the phone, and as many of the latest ones in the backend. */
    async function compare(read: () => Promise<Row[]>) {
      const onPhone = await read()
      return { onPhone, onBackend: (await readBackendMessages(id)).slice(-onPhone.length) }
    }
    const areSame = ({ onPhone, onBackend }: Awaited<ReturnType<typeof compare>>) =>
      onPhone.length > 0 && JSON.stringify(onPhone) === JSON.stringify(onBackend)
    // Compares the visible messages before it scrolls, because scrolling would load missing ones.
    await expect.poll(() => compare(() => readVisibleMessages(page)), pollOptions).toSatisfy(areSame)
    await expect.poll(() => compare(() => readAllMessages(page)), pollOptions).toSatisfy(areSame)
    const receivedTexts = (await readBackendMessages(id)).flatMap(([name, text]) =>
      name.startsWith('local_') ? [text] : [],
    )
    expect(receivedTexts.toSorted(), pastEvents.join(' ')).toEqual(sentTexts.toSorted())
  },
  STORM_SECONDS * 1000 + 150_000,
)
