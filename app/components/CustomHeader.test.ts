/*
 * Checks the height of the header, and what its back button does to the real page stack. The
 * simulated status bar is shared by the tests, so its height is set back to 0 after each one. The
 * back test empties the stack before it starts the router, so that the chat is the first page.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { navigateTo, pageStack, startRouter, topPage } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { loadBlankPage, mountComponent, tapButton } from '../testing/mount'
import CustomHeader from './CustomHeader.vue'

afterEach(() => void (simulatedPhone.statusBar = 0))

test('exposes its total height', () => {
  simulatedPhone.statusBar = 24
  // The status bar is included: 24 + 50 = 74 by default. A `customHeight` of 0 gives 24 + 44 = 68,
  // not a header without height.
  expect(mountComponent(CustomHeader).instance.totalHeight).toBe(74)
  expect(mountComponent(CustomHeader, { customHeight: 0 }).instance.totalHeight).toBe(68)
})

test('goes back to the previous page, or from the first page to the home tab', async () => {
  history.replaceState(null, '', '/pages/chat')
  pageStack.splice(0)
  const table = [
    { path: 'pages/chat', title: '聊天', loadComponent: loadBlankPage },
    { path: 'pages/index/index', title: '首页', tab: 0, loadComponent: loadBlankPage },
  ]
  void startRouter(table, { entry: '/pages/chat', home: '/pages/index/index' })
  const onBack = vi.fn()
  const { props } = mountComponent(CustomHeader, { showBack: true, backAction: 'custom', onBack })
  await tapButton('返回')
  expect([onBack.mock.calls.length, topPage()!.route]).toEqual([1, 'pages/chat'])
  props.backAction = 'back'
  await nextTick()
  await tapButton('返回')
  // There is no page before the chat, so the header opens the home tab instead.
  expect(topPage()!.route).toBe('pages/index/index')
  await navigateTo('/pages/chat')
  await tapButton('返回')
  expect(pageStack.map(({ route }) => route)).toEqual(['pages/index/index'])
  expect(onBack).toHaveBeenCalledOnce()
})
