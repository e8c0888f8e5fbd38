import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import { mountPage, tapButton } from '../../testing/mount'
import GuideLayer from './GuideLayer.vue'

test('keeps the text of each step on the screen', async () => {
  const at = (id: string, edge: string) => h('p', { id, style: `position: fixed; ${edge}: 0` })
  const { host } = mountPage({
    render: () => [at('guideDiv2', 'bottom'), at('guideDiv3', 'top'), h(GuideLayer, { menu: false })],
  })
  vi.useFakeTimers({ toFake: ['performance'] })
  const tip = await vi.waitUntil(() => host.querySelector('.tip'))
  for (const [button, words] of [
    ['开始指引', '所有萌宠、设备'],
    ['下一步', '在这里可以查看'],
  ]) {
    await tapButton(button)
    // Taps again, as in a double tap.
    await tapButton([...tip.querySelectorAll('button')].at(-1)!.textContent!)
    await vi.waitFor(() => expect(tip.textContent).toContain(words))
    const { top, bottom } = tip.getBoundingClientRect()
    expect([top >= 0, bottom <= innerHeight]).toEqual([true, true])
    vi.advanceTimersByTime(500)
  }
})
