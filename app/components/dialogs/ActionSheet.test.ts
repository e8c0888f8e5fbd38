/*
 * Checks the menus that open over a page: which events a tap emits and in what order, how they
 * stack, and where the items of the round menu appear. Each test feeds one listener from several
 * events, so its list of calls also shows their order.
 */
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { mountComponent, tapButton } from '../../testing/mount'
import ActionSheet from './ActionSheet.vue'
import FabMenu from '../FabMenu.vue'
import ImagePreview from '../image-preview/ImagePreview.vue'

// A choice is reported before the sheet asks to be hidden. A disabled item emits nothing, so the
// sheet stays open.
test.each([
  ['编辑', [['select', 0], ['visible', false], ['close']]],
  ['删除', []],
  ['取消', [['cancel'], ['visible', false], ['close']]],
])('ActionSheet emits the right events after a tap on "%s"', async (name, expected) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const listener = vi.fn()
  mountComponent(ActionSheet, {
    visible: true,
    items: ['编辑', { text: '删除', danger: true, disabled: true }],
    onSelect: (index: number) => listener('select', index),
    onCancel: () => listener('cancel'),
    onClose: () => listener('close'),
    'onUpdate:visible': (visible: boolean) => listener('visible', visible),
  })
  await nextTick()
  await tapButton(name)
  expect(listener.mock.calls).toEqual(expected)
})

test('ActionSheet is shown above an open picture', async () => {
  mountComponent(ImagePreview, { visible: true, images: ['/static/default.png'] })
  mountComponent(ActionSheet, { visible: true, items: ['保存图片'] })
  await nextTick()
  // The names rely on the order of mounting, picture first. The stacking order is set on the
  // parent of each dialog.
  const [picture, menu] = [...document.querySelectorAll('[role=dialog]')].map(({ parentElement }) =>
    Number(getComputedStyle(parentElement!).zIndex),
  )
  expect(menu).toBeGreaterThan(picture)
})

test('FabMenu places its items on an arc, and emits the chosen one after closing', async () => {
  vi.useFakeTimers()
  const listener = vi.fn()
  const menuItems = [
    { icon: 'search', action: 'search' },
    { icon: 'cart', action: 'cart', color: 'red' },
  ]
  mountComponent(FabMenu, { menuItems, onToggle: listener, onItemClick: listener })
  await tapButton('更多操作')
  // Measures the parent of the button, because the button itself is rotated.
  const main = document.querySelector('[aria-expanded]')!.parentElement!.getBoundingClientRect()
  // Offsets are measured in parts of the button's width, 88 to a button, so they don't depend on
  // the screen.
  const unit = main.width / 88
  const offsets = ['搜索', '购物车'].map((name) => {
    const item = document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!
    // A running animation would give a position on the way to the arc.
    item.style.animation = 'none'
    const { right, bottom } = item.getBoundingClientRect()
    return [(right - main.right) / unit, (bottom - main.bottom) / unit].map(Math.round)
  })
  // Both items are about 130 units away from the main button: √(92² + 92²) ≈ √(11² + 130²) ≈ 130.
  expect(offsets).toEqual([
    [-92, -92],
    [-11, -130],
  ])
  await tapButton('购物车')
  expect(document.querySelector('[aria-label="搜索"]')).toBeNull()
  await vi.advanceTimersByTimeAsync(199)
  expect(listener.mock.calls).toEqual([[true]])
  await vi.advanceTimersByTimeAsync(1)
  expect(listener.mock.lastCall).toEqual([{ item: menuItems[1], index: 1 }])
  vi.useRealTimers()
})
