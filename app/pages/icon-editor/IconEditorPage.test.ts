import { beforeAll, expect, test, vi } from 'vitest'
import { storage } from '../../shell/storage'
import { mountPage } from '../../testing/mount'
import IconEditorPage from './IconEditorPage.vue'

// The set is large: its way here is no part of any test.
beforeAll(() => import('@iconify-json/ri/icons.json'))

async function open() {
  const { host } = mountPage(IconEditorPage)
  await vi.waitFor(() => expect(host.textContent).toContain('24-hours-fill'))
  const visible = <T extends HTMLElement>(selector: string) =>
    [...host.querySelectorAll<T>(selector)].filter((element) => element.offsetParent)
  const tap = async (text: string) => {
    await vi.waitFor(() => expect(visible('button').some((one) => one.textContent?.trim() === text)).toBe(true))
    visible('button')
      .find((one) => one.textContent?.trim() === text)!
      .click()
  }
  async function type(field: HTMLInputElement, text: string) {
    field.value = text
    field.dispatchEvent(new Event('input'))
    field.dispatchEvent(new Event('blur'))
  }
  return { host, visible, tap, type }
}

test('a search finds names in any case', async () => {
  const { visible, tap, type } = await open()
  await tap('static图标')
  await vi.waitFor(() => expect(visible('li')).toHaveLength(20))
  await type(visible<HTMLInputElement>('[type=search]')[0], 'SHOP')
  await vi.waitFor(() => expect(visible('li').map((cell) => cell.textContent)).toEqual(['shop.png', 'shop.png']))
})

test('only a whole colour changes the preview, and the next icon starts anew', async () => {
  const { host, visible, tap, type } = await open()
  const colour = () => host.querySelector<SVGElement>('.preview svg')!.style.color
  await tap('4k-fill')
  for (const [text, shown] of [
    ['#123', 'rgb(51, 51, 51)'],
    ['red', 'rgb(51, 51, 51)'],
    ['#12ABef', 'rgb(18, 171, 239)'],
  ]) {
    await vi.waitFor(() => expect(visible('.text')).toHaveLength(1))
    await type(visible<HTMLInputElement>('.text')[0], text)
    await vi.waitFor(() => expect(colour()).toBe(shown))
  }
  await tap('4k-line')
  await vi.waitFor(() => expect(colour()).toBe('rgb(51, 51, 51)'))
  await tap('static图标')
  await vi.waitFor(() => expect(host.querySelector('.preview')).toBeNull())
})

test('the 51st saved icon pushes out the oldest', async () => {
  const { tap } = await open()
  const old = Array.from({ length: 50 }, (_, timestamp) => ({ timestamp }))
  storage.set('icon_configs', old)
  await tap('4k-fill')
  await tap('保存配置')
  const saved = storage.get<object[]>('icon_configs')!
  expect(saved).toHaveLength(50)
  expect(saved[0]).toMatchObject({ type: 'Remix', icon: { name: '4k-fill' }, size: 32, color: '#333333' })
  expect(saved.at(-1)).toEqual(old[48])
})
