/*
 * Tests the questions a page asks through `useAskUser`. `openPage` mounts a page and waits until
 * it is loaded; its `askQuestion` waits only until the dialog shows, while the answer stays
 * pending and lands in `userAnswers` once the user decides. The tests tap buttons or call the
 * page's back hooks, then poll the DOM and that list.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { useAskUser, type Question } from '../../shell/overlays'
import { mountPage, tapButton } from '../../testing/mount'

/** Finds the dialog that was opened last. */
const dialog = () =>
  [...document.querySelectorAll<HTMLElement>('.modal-layer:not([class*=leave]) [role=dialog]')].at(-1)

/** Mounts a page that can ask questions, and records the user's answers. */
async function openPage() {
  let ask!: ReturnType<typeof useAskUser>
  const { page } = mountPage({
    setup() {
      ask = useAskUser()
      return () => null
    },
  })
  await expect.poll(() => page.isLoaded).toBe(true)
  const userAnswers: boolean[] = []
  return {
    page,
    ask,
    userAnswers,
    async askQuestion(question: Question) {
      void ask(question).then((answer) => userAnswers.push(answer))
      await expect.poll(() => dialog()?.textContent).toContain(question.title)
    },
  }
}

test('keeps the dialog open with an error message if the operation fails, so that the user can try again', async () => {
  const { askQuestion, userAnswers } = await openPage()
  const operation = vi.fn()
  await askQuestion({ title: '删除宠物', confirmText: '删除', onConfirm: operation, failed: '删除失败' })
  // Each pair is a failed attempt and the text expected for it: a reply with code 500 shows its
  // own `msg`, a reply without any message falls back to `failed`, and a rejection shows the
  // error's message.
  const answers: [operation: () => Promise<unknown>, reason: string][] = [
    [async () => ({ code: 500, msg: '宠物还在空间里' }), '宠物还在空间里'],
    [async () => ({}), '删除失败'],
    [() => Promise.reject(new Error('网络连接失败')), '网络连接失败'],
  ]
  for (const [answer, reason] of answers) {
    operation.mockImplementationOnce(answer)
    await tapButton('删除')
    await expect.poll(() => dialog()!.querySelector('[role=alert]')?.textContent).toBe(reason)
  }

  // Keeps the fourth attempt pending until `finish` is called, so that the next taps arrive while
  // the operation runs.
  let finish!: (reply: unknown) => void
  operation.mockImplementationOnce(() => new Promise((resolve) => (finish = resolve)))
  await tapButton('删除')
  await tapButton('删除')
  await tapButton('取消')
  expect(dialog()!.querySelector('[role=alert]')).toBeNull()
  // Three failures plus the pending attempt make four calls, so the second tap on 删除 must not have
  // started another.
  expect(operation).toHaveBeenCalledTimes(answers.length + 1)
  finish({ code: 0 })
  await expect.poll(() => userAnswers).toEqual([true])
  expect(dialog()).toBeUndefined()
})

test("the phone's back button declines the newest question", async () => {
  const { page, askQuestion, userAnswers } = await openPage()
  await askQuestion({ title: '一' })
  await askQuestion({ title: '二' })
  // `some` stops at the first hook that returns true, so one press declines one question and 一
  // stays open.
  expect(page.hooks.onBackPress.some((hook) => hook())).toBe(true)
  await expect.poll(() => userAnswers).toEqual([false])
  expect(dialog()!.textContent).toContain('一')
})

test('shows no question for a page that has been closed', async () => {
  const { page, ask } = await openPage()
  page.isClosed = true
  void ask({ title: '重试？' })
  await nextTick()
  expect(dialog()).toBeUndefined()
})
