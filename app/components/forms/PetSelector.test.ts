/*
 * Tests PetSelector against a stubbed pet list. `open` mounts it for space 7 and sends both of its
 * events into one listener, so that their order can be checked too. Rows and buttons are then read
 * from the whole document, and the fake clock decides when typing counts as finished and when
 * replies arrive.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent } from '../../testing/mount'
import { stubBackend } from '../../testing/backend'
import PetSelector from './PetSelector.vue'

const PATH = 'GET /app-api/pet/space/get-pet-forbind'
const pet = (id: number, more = {}) => ({ id, name: `宠物${id}`, ...more })

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const rows = () => [...document.querySelectorAll('h3')].map((row) => row.textContent)
const buttons = () => [...document.querySelectorAll<HTMLElement>('.pet button')]

async function open(answer: unknown, props = {}) {
  const calls = stubBackend({ [PATH]: answer })
  const listener = vi.fn()
  const { instance, props: petSelectorProps } = mountComponent(PetSelector, {
    visible: true,
    spaceId: 7,
    onSelect: (chosen: { id: number }) => listener('select', chosen.id),
    onClose: () => listener('close'),
    ...props,
  })
  await vi.advanceTimersByTimeAsync(400)
  return { calls, listener, instance, props: petSelectorProps as { visible: boolean } }
}

test('lists the pets that are not in a space', async () => {
  // Pet 2 is excluded although its id is given as a string. A blank `spaceId` counts as no space,
  // but 0 counts as one, so 3 is listed and 4 is not.
  const data = [pet(1), pet(2), pet(3, { spaceId: ' ' }), pet(4, { spaceId: 0 }), pet(5, { spaceId: 9 })]
  const { calls } = await open({ code: 0, data }, { excludePetIds: ['2'] })
  expect(rows()).toEqual(['宠物1', '宠物3'])
  expect(calls[0].query).toMatchObject({ pageNo: '1', pageSize: '100', spaceId: '7' })
})

test('lists no pets if all of them are in a space', async () => {
  await open({ code: 0, data: [pet(1, { spaceId: 3 })] })
  expect(rows()).toEqual([])
  expect(document.body.textContent).toContain('暂无可添加的宠物')
})

test('lets the user choose one pet, and the next one after `resetBinding()`', async () => {
  const { listener, instance, props } = await open({ code: 0, data: [pet(1), pet(2)] })
  // Both clicks come before the next render. The first one wins: its button loses its text, and
  // the second click emits nothing until `resetBinding()` is called.
  buttons()[0].click()
  buttons()[1].click()
  await nextTick()
  expect(buttons().map((button) => button.textContent)).toEqual(['', '绑定'])
  instance.resetBinding()
  buttons()[1].click()
  document.querySelector<HTMLElement>('[aria-label=关闭]')!.click()
  expect(listener.mock.calls).toEqual([['select', 1], ['select', 2], ['close']])
  props.visible = false
})

test('searches after the user has stopped typing, and ignores outdated replies', async () => {
  const { calls } = await open(async ({ query }: { query: { name?: string } }) => {
    // The reply for 团 takes two seconds and so arrives after the one for 团子; it must not replace
    // the newer rows.
    if (query.name === '团') await new Promise((resolve) => setTimeout(resolve, 2000))
    return { code: 0, data: [pet(1, { name: query.name ?? '所有' })] }
  })
  const input = document.querySelector('input')!
  async function type(text: string, then: number) {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await vi.advanceTimersByTimeAsync(then)
  }
  // After only 100 ms the next text replaces 't', so 't' is never requested, while 600 ms are
  // enough for 团 to be sent.
  await type('t', 100)
  await type('团', 600)
  await type('团子', 3000)
  expect(calls.map(({ query }) => query.name)).toEqual([undefined, '团', '团子'])
  expect(rows()).toEqual(['团子'])
})

test('loads the next page, removes duplicates, and stops when a page brings nothing new', async () => {
  // A full page of 100 pets of which only the first has no space. The stub returns the same page
  // again, so page 2 holds nothing but duplicates and page 3 is not requested.
  const page = Array.from({ length: 100 }, (_, index) => pet(index + 1, { spaceId: index ? 5 : null }))
  const { calls } = await open({ code: 0, data: page })
  expect(rows()).toEqual(['宠物1'])
  expect(calls.map(({ query }) => query.pageNo)).toEqual(['1', '2'])
})

test('shows an error message if loading fails', async () => {
  await open(new Error('no network'))
  expect(document.body.textContent).toContain('加载宠物列表失败')
})
