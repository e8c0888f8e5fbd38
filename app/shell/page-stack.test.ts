import { afterEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { onBackPress, onHide, onLoad, onShow, onUnload } from './page'
import {
  closePage,
  interceptBack,
  navigateBack,
  navigateTo,
  pageStack,
  reLaunch,
  redirectTo,
  startRouter,
  switchTab,
} from './page-stack'
import { mountComponent, tapButton } from '../testing/mount'
import PageStack from './PageStack.vue'

let hookCalls: string[] = []
let preventsBack = false
let isReachable = false
const throwError = (message: string): never => {
  throw new Error(message)
}

const createComponent = (name: string) => async () => ({
  default: defineComponent(() => {
    onLoad((query) => hookCalls.push(`${name} load ${JSON.stringify(query)}`))
    onShow(() => hookCalls.push(`${name} show`))
    onHide(() => hookCalls.push(`${name} hide`))
    onUnload(() => hookCalls.push(`${name} unload`))
    onBackPress(() => {
      hookCalls.push(`${name} back`)
      return preventsBack
    })
    return () => h('p', name)
  }),
})

function openApp() {
  hookCalls = []
  preventsBack = false
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter(
    [
      { path: 'home', title: '', tab: 0, loadComponent: createComponent('home') },
      { path: 'mine', title: '', tab: 1, loadComponent: createComponent('mine') },
      { path: 'one', title: '', loadComponent: createComponent('one') },
      { path: 'two', title: '', loadComponent: createComponent('two') },
      { path: 'broken', title: '', loadComponent: async () => ({ default: { render: () => throwError('boom') } }) },
      {
        path: 'distant',
        title: '',
        loadComponent: () => (isReachable ? createComponent('distant')() : Promise.reject(new Error('offline'))),
      },
    ],
    { entry: '/home' },
  )
  mountComponent(PageStack)
  return vi.waitFor(() => expect(hookCalls).toContain('home show'))
}
afterEach(async () => {
  await reLaunch('/home')
  await vi.waitFor(() => expect(history.state.position).toBe(0))
})

test('runs the hooks of a page in order, and decodes its query once', async () => {
  await openApp()
  await navigateTo('/one?name=%E7%8C%AB%2520+&bad=%&ids=1&ids=2')
  await vi.waitFor(() => expect(hookCalls).toContain('one show'))
  await navigateBack()
  expect(hookCalls).toEqual([
    'home load {}',
    'home show',
    'home hide',
    'one load {"name":"猫%20+","bad":"%","ids":"1,2"}',
    'one show',
    'one hide',
    'one unload',
    'home show',
  ])
})

test.each([
  ['replaced', () => redirectTo('/two')],
  ['closed by reLaunch', () => reLaunch('/two')],
])('runs the hide hooks before the unload hooks when a page is %s', async (_, leave) => {
  await openApp()
  await navigateTo('/one')
  await vi.waitFor(() => expect(hookCalls.at(-1)).toBe('one show'))
  await leave()
  expect(hookCalls.filter((line) => line.startsWith('one')).slice(-2)).toEqual(['one hide', 'one unload'])
})

test('closes only the given page, even if the user has already left it', async () => {
  await openApp()
  const routes = () => pageStack.map(({ route }) => route)
  await navigateTo('/one')
  await navigateTo('/two')
  const [, one, two] = pageStack
  await Promise.all([closePage(two, 1), closePage(two, 2)])
  expect(routes()).toEqual(['home', 'one'])

  // The user has opened another page in the meantime.
  await navigateTo('/two')
  await closePage(one)
  expect(routes()).toEqual(['home', 'two'])
  await vi.waitFor(() => expect(history.state.pages).toEqual(['/home', '/two']))

  await reLaunch('/one')
  await closePage(pageStack[0])
  expect(routes()).toEqual(['home'])
})

test('rejects and changes nothing if a page cannot be opened', async () => {
  await openApp()
  await expect(navigateTo('/nowhere')).rejects.toThrow()
  await expect(navigateTo('/mine')).rejects.toThrow()
  await expect(redirectTo('/mine')).rejects.toThrow()
  await expect(switchTab('/one')).rejects.toThrow()
  await expect(navigateBack()).rejects.toThrow()
  expect(pageStack).toHaveLength(1)
})

test('closes the oldest page above the first one if more than ten are open, and "back" still works', async () => {
  await openApp()
  for (let i = 1; i <= 12; i++) await navigateTo(`/one?at=${i}`)
  expect(pageStack.map(({ query }) => query.at)).toEqual([undefined, ...'4 5 6 7 8 9 10 11 12'.split(' ')])
  await vi.waitFor(() => expect(location.search).toBe('?at=12'))
  history.back()
  await vi.waitFor(() => expect(location.search).toBe('?at=11'))
  await navigateBack(8)
  expect(pageStack.map(({ route }) => route)).toEqual(['home'])
})

test('shows the visible page in the address bar, and treats the browser’s back button as the back key', async () => {
  await openApp()
  await navigateTo('/one?a=1')
  await navigateTo('/two')
  await vi.waitFor(() => expect(location.pathname).toBe('/two'))

  preventsBack = true
  history.back()
  await vi.waitFor(() => expect(hookCalls.at(-1)).toBe('two back'))
  await vi.waitFor(() => expect(location.pathname).toBe('/two'))
  expect(pageStack).toHaveLength(3)

  preventsBack = false
  history.back()
  await vi.waitFor(() => expect(pageStack).toHaveLength(2))
  expect(location.pathname + location.search).toBe('/one?a=1')

  await switchTab('/mine?dropped=1')
  await vi.waitFor(() => expect(location.pathname + location.search).toBe('/mine'))
  expect(hookCalls).toContain('one unload')
  expect(hookCalls).not.toContain('home unload')
})

test('opens the home page after "back" on the only page, unless that page prevents it', async () => {
  await openApp()
  await reLaunch('/one')
  await vi.waitFor(() => expect(hookCalls).toContain('one show'))
  preventsBack = true
  history.back()
  await vi.waitFor(() => expect(hookCalls.at(-1)).toBe('one back'))
  await vi.waitFor(() => expect(history.state.position).toBe(0))
  expect(pageStack[0].route).toBe('one')
  preventsBack = false
  // Browsers may ignore a move in the history while they are loading a page.
  const go = vi.spyOn(history, 'go').mockImplementationOnce(() => {})
  history.back()
  await vi.waitFor(() => expect(pageStack[0].route).toBe('home'))
  await vi.waitFor(() => expect(location.pathname).toBe('/home'), 3000)
  go.mockRestore()
})

test('offers to go back from a page that crashes, and to load a page again that could not be loaded', async () => {
  await openApp()
  await navigateTo('/broken')
  await vi.waitFor(() => expect(document.body.textContent).toMatch(/出错了.*boom/s))
  await tapButton('返回')
  expect(pageStack.map(({ route }) => route)).toEqual(['home'])

  await navigateTo('/distant')
  await vi.waitFor(() => expect(document.body.textContent).toContain('页面没有打开'))
  isReachable = true
  await tapButton('重试')
  await vi.waitFor(() => expect(hookCalls.at(-1)).toBe('distant show'))
})

test('loads a page again when the network returns', async () => {
  isReachable = false
  await openApp()
  await navigateTo('/distant')
  await vi.waitFor(() => expect(document.body.textContent).toContain('页面没有打开'))
  isReachable = true
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(hookCalls.at(-1)).toBe('distant show'))
})

test('keeps the page open while "back" is intercepted', async () => {
  await openApp()
  await navigateTo('/one')
  const removeInterceptor = interceptBack(() => true)
  await navigateBack()
  expect(pageStack).toHaveLength(2)
  removeInterceptor()
  await navigateBack()
  expect(pageStack).toHaveLength(1)
})
