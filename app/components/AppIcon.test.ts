import { expect, test, vi } from 'vitest'
import { mountComponent } from '../testing/mount'
import AppIcon from './AppIcon.vue'

// Builds icon names at run time. The build includes every icon whose full name is in the code, but this test needs one
// that must be loaded.
const buildIconName = (name: string) => `ri:${name}`
const getOutline = (host: HTMLElement) => host.querySelector('path')!.getAttribute('d')

test('loads an icon that the build did not include, and shows a fallback for an unknown name', async () => {
  const { host, props } = mountComponent(AppIcon, { name: buildIconName('anchor-line') })
  await vi.waitFor(() => expect(getOutline(host)).toBeTruthy())
  const anchorOutline = getOutline(host)
  props.name = buildIconName('no-such-thing')
  await vi.waitFor(() => expect(getOutline(host)).not.toBe(anchorOutline))
  await vi.waitFor(() => expect(getOutline(host)).toBeTruthy())
  const fallbackOutline = getOutline(host)
  props.name = 'Home'
  await vi.waitFor(() => expect(getOutline(host)).toBe(fallbackOutline))
})
