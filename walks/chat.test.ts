import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import type { MessageRecord } from '../app/data/chat/message'
import { backend, look, takePhone } from './phone'

const XIAOLIN = '13800000001'
const CHATS = '/app-api/pet/chat/conversations'
/** Seconds. Longer when somebody wants to be sure: STORM=600 npx vitest run --project walks chat */
const STORM = Number(process.env.STORM ?? 20)

type Row = [id: string, text: string]

async function startChat(name: string) {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const { data: pets } = await backend.call('/app-api/pet/pet/page?pageNo=1&pageSize=50', { token })
  const pet = pets.list.find((one: { name: string }) => one.name === name)
  const { data: id } = await backend.call(CHATS, { token, body: { petId: pet.id, conversationType: 'SINGLE' } })
  return { id, pet }
}

async function say(page: Page, text: string) {
  await page.getByRole('textbox').fill(text)
  // Nobody types that fast: it would count as the second tap on the message before.
  await look(page)
  await page.getByRole('button', { name: '发送', exact: true }).click()
}

/** The messages that the phone draws right now. */
const readRows = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll('.messages .row')].map((row): Row => [
      row.id.replace('msg-', ''),
      row.querySelector('.bubble')?.textContent?.trim() ?? '',
    ]),
  )

/** The whole chat, from its beginning. */
async function readAll(page: Page) {
  const seen = new Map<string, string>()
  const scroll = (distance: number) =>
    page.evaluate((by) => {
      const list = document.querySelector('.messages')!
      list.scrollTop += by
      return list.scrollTop
    }, distance)
  let place = await scroll(-1_000_000)
  for (let before = -1; before !== place; place = await scroll(400)) {
    before = place
    await page.waitForTimeout(60)
    for (const [id, text] of await readRows(page)) seen.set(id, text)
  }
  return [...seen]
}

/** The same as the backend has it. */
async function readBackend(id: number): Promise<Row[]> {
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

test('a cat answers, in words that stay on the phone, and only for its user', async () => {
  const { id } = await startChat('年糕')
  const { page, phone } = await takePhone({ signedInAs: XIAOLIN })
  const answer = page.locator('.messages').getByText('先把罐头打开，再说别的。')
  await page.goto('/pages/chatList/chatList')
  await page.getByRole('button', { name: '年糕' }).first().click()
  await backend.control('chat', { mobile: XIAOLIN, next: { text: '先把罐头打开，再说别的。' } })
  await say(page, '想我了吗？')
  await answer.waitFor()

  await page.evaluate(async () => {
    const picture = await (await fetch('/static/sample/moment/dinner.jpg')).blob()
    window.simulatedPhone!.picks = [new File([picture], 'dinner.jpg', { type: 'image/jpeg' })]
  })
  await page.getByRole('button', { name: '更多' }).click()
  await page.getByRole('button', { name: '相册' }).click()
  const pictures = async () => (await readBackend(id)).filter(([name, text]) => name.startsWith('local_') && !text)
  await expect.poll(pictures).toHaveLength(1)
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

let life: ChildProcess | undefined
afterAll(() => void life?.kill('SIGKILL'))

/** Puts the backend into a process of its own, which can be killed in the middle of a sentence. */
async function startMortalBackend() {
  const env = { ...process.env, CONTROL: '1', PORT: new URL(backend.url).port, DATA_DIR: backend.dataDir }
  const isThere = () => fetch(backend.url).then(Boolean, () => false)
  async function start() {
    life = spawn(process.execPath, ['--import', 'tsx', 'backend/main.ts'], { env, stdio: 'ignore' })
    await expect.poll(isThere).toBe(true)
  }
  async function kill() {
    const end = once(life!, 'exit')
    life!.kill('SIGKILL')
    await end
  }
  await backend.stop()
  await start()
  return { start, kill }
}

test(
  'whatever happens to phone, network and backend: in the end both hold the same conversation',
  async () => {
    const { id, pet } = await startChat('可乐')
    const { page, phone } = await takePhone({ signedInAs: XIAOLIN })
    const mortal = await startMortalBackend()
    const control = (path: string, body: object) => backend.control(path, body).catch(() => {})
    const plan = (next: object) => control('chat', { mobile: XIAOLIN, next })
    const written: string[] = []
    const write = (text: string) => say(page, written[written.push(`第${written.length + 1}句：${text}`) - 1]!)

    const events: Record<string, () => Promise<unknown>> = {
      ask: () => write('你在做什么？'),
      askAgain: () => write('饿了吗？'),
      cut: () => control('sockets', { drop: true }),
      async kill() {
        await mortal.kill()
        await page.waitForTimeout(Math.random() * 1500)
        await mortal.start()
      },
      hide: () => page.evaluate(() => window.simulatedPhone!.hide!()),
      show: () => page.evaluate(() => window.simulatedPhone!.show!()),
      offline: () => phone.setOffline(true),
      online: () => phone.setOffline(false),
      unasked: () => control('chat', { mobile: XIAOLIN, say: { petId: pet.id, text: '我自己想说的' } }),
      gaps: () => plan({ gaps: true }),
      whole: () => plan({ whole: true, twice: true }),
      async restart() {
        await phone.setOffline(false)
        await page.reload()
      },
    }
    const story: string[] = []
    // Nobody presses a button to send anything again, so nothing may be refused.
    await control('chat', { mobile: XIAOLIN, points: 10_000 })
    await page.goto(`/pagesF/message/chat?chatId=${id}`)
    await page.getByText('可乐', { exact: true }).waitFor()
    for (const end = Date.now() + STORM * 1000; Date.now() < end;) {
      const names = Object.keys(events)
      const name = names[Math.floor(Math.random() * names.length)]!
      story.push(name)
      await events[name]!()
      await page.waitForTimeout(Math.random() * 900)
    }

    await phone.setOffline(false)
    await page.evaluate(() => window.simulatedPhone!.show!())
    const patience = { timeout: 60_000, interval: 500, message: story.join(' ') }
    /** Both, as far as the phone shows it. */
    async function compare(read: () => Promise<Row[]>) {
      const onPhone = await read()
      return { onPhone, onBackend: (await readBackend(id)).slice(-onPhone.length) }
    }
    const areSame = ({ onPhone, onBackend }: Awaited<ReturnType<typeof compare>>) =>
      onPhone.length > 0 && JSON.stringify(onPhone) === JSON.stringify(onBackend)
    // First what is in sight: scrolling would ask for what is missing.
    await expect.poll(() => compare(() => readRows(page)), patience).toSatisfy(areSame)
    await expect.poll(() => compare(() => readAll(page)), patience).toSatisfy(areSame)
    const arrived = (await readBackend(id)).flatMap(([name, text]) => (name.startsWith('local_') ? [text] : []))
    expect(arrived.toSorted(), story.join(' ')).toEqual(written.toSorted())
  },
  STORM * 1000 + 150_000,
)
