import { beforeAll, expect, test, vi } from 'vitest'
import { storage } from '../../shell/storage'
import { mountPage } from '../../testing/mount'
import IconEditorPage from './IconEditorPage.vue'

// Loads the icons before the tests, because the set is large and would slow down the first one.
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

test('ignores upper and lower case in a search', async () => {
  const { visible, tap, type } = await open()
  await tap('static图标')
  await vi.waitFor(() => expect(visible('li')).toHaveLength(20))
  await type(visible<HTMLInputElement>('[type=search]')[0], 'SHOP')
  await vi.waitFor(() => expect(visible('li').map((cell) => cell.textContent)).toEqual(['shop.png', 'shop.png']))
})

test('changes the preview only for a complete colour, and resets it for the next icon', async () => {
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

test('removes the oldest saved icon when the 51st is saved', async () => {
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
