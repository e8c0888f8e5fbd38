import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import type { MessageRecord } from '../app/data/chat/message'
import { backend, takePhone } from './phone'

const XIAOLIN = '13800000001'
const CHATS = '/app-api/pet/chat/conversations'
/** Seconds. Longer when somebody wants to be sure: STORM=600 npx vitest run --project walks chat */
const STORM = Number(process.env.STORM ?? 20)

type Row = [id: string, text: string]

async function startChat() {
  const { accessToken: token } = await backend.signIn(XIAOLIN)
  const { data: pets } = await backend.call('/app-api/pet/pet/page?pageNo=1&pageSize=50', { token })
  const cat = pets.list.find((pet: { name: string }) => pet.name === '年糕')
  const { data: id } = await backend.call(CHATS, { token, body: { petId: cat.id, conversationType: 'SINGLE' } })
  return { id, cat }
}

async function say(page: Page, text: string) {
  await page.getByRole('textbox').fill(text)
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
  const { data } = await backend.call(`${CHATS}/${id}/messages?pageNo=1&pageSize=1000`, { token })
  return data.list
    .reverse()
    .map((one: MessageRecord): Row => [
      (one.senderType === 'USER' && one.clientMessageId) || `msg_${one.id}`,
      one.messageType === 'TEXT' ? one.content.trim() : '',
    ])
}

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
    const { id, cat } = await startChat()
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
      unasked: () => control('chat', { mobile: XIAOLIN, say: { petId: cat.id, text: '我自己想说的' } }),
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
    await page.getByText('年糕', { exact: true }).waitFor()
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
