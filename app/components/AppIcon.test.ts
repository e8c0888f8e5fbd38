import { expect, test, vi } from 'vitest'
import { mountComponent } from '../testing/mount'
import AppIcon from './AppIcon.vue'

// Put together here, as the build packs every icon that it finds written out.
const named = (name: string) => `ri:${name}`
const outline = (host: HTMLElement) => host.querySelector('path')!.getAttribute('d')

test('an icon that only the backend names is drawn; a name without one shows a neutral shape', async () => {
  const { host, props } = mountComponent(AppIcon, { name: named('anchor-line') })
  await vi.waitFor(() => expect(outline(host)).toBeTruthy())
  const anchor = outline(host)
  props.name = named('no-such-thing')
  await vi.waitFor(() => expect(outline(host)).not.toBe(anchor))
  await vi.waitFor(() => expect(outline(host)).toBeTruthy())
  const neutral = outline(host)
  props.name = 'Home'
  await vi.waitFor(() => expect(outline(host)).toBe(neutral))
})
