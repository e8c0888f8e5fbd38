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
  startPages,
  switchTab,
} from './page-stack'
import { mountComponent, tap } from '../testing/mount'
import PageStack from './PageStack.vue'

let life: string[] = []
let stays = false
let isReachable = false
const fail = (why: string): never => {
  throw new Error(why)
}

const page = (name: string) => async () => ({
  default: defineComponent(() => {
    onLoad((query) => life.push(`${name} load ${JSON.stringify(query)}`))
    onShow(() => life.push(`${name} show`))
    onHide(() => life.push(`${name} hide`))
    onUnload(() => life.push(`${name} unload`))
    onBackPress(() => {
      life.push(`${name} back`)
      return stays
    })
    return () => h('p', name)
  }),
})

function openApp() {
  life = []
  stays = false
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startPages(
    [
      { path: 'home', title: '', tab: 0, page: page('home') },
      { path: 'mine', title: '', tab: 1, page: page('mine') },
      { path: 'one', title: '', page: page('one') },
      { path: 'two', title: '', page: page('two') },
      { path: 'broken', title: '', page: async () => ({ default: { render: () => fail('boom') } }) },
      {
        path: 'distant',
        title: '',
        page: () => (isReachable ? page('distant')() : Promise.reject(new Error('offline'))),
      },
    ],
    { entry: '/home' },
  )
  mountComponent(PageStack)
  return vi.waitFor(() => expect(life).toContain('home show'))
}
afterEach(async () => {
  await reLaunch('/home')
  await vi.waitFor(() => expect(history.state.position).toBe(0))
})

test('a page loads, shows, hides and unloads in order, with its query decoded once', async () => {
  await openApp()
  await navigateTo('/one?name=%E7%8C%AB%2520+&bad=%&ids=1&ids=2')
  await vi.waitFor(() => expect(life).toContain('one show'))
  await navigateBack()
  expect(life).toEqual([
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
  ['redirected', () => redirectTo('/two')],
  ['relaunched', () => reLaunch('/two')],
])('a page hides before it unloads, also when it is %s', async (_, leave) => {
  await openApp()
  await navigateTo('/one')
  await vi.waitFor(() => expect(life.at(-1)).toBe('one show'))
  await leave()
  expect(life.filter((line) => line.startsWith('one')).slice(-2)).toEqual(['one hide', 'one unload'])
})

test('a page that closes itself leaves no other page with it', async () => {
  await openApp()
  const routes = () => pageStack.map(({ route }) => route)
  await navigateTo('/one')
  await navigateTo('/two')
  const [, one, two] = pageStack
  await Promise.all([closePage(two, 1), closePage(two, 2)])
  expect(routes()).toEqual(['home', 'one'])

  // The user has gone on to another page.
  await navigateTo('/two')
  await closePage(one)
  expect(routes()).toEqual(['home', 'two'])
  await vi.waitFor(() => expect(history.state.pages).toEqual(['/home', '/two']))

  await reLaunch('/one')
  await closePage(pageStack[0])
  expect(routes()).toEqual(['home'])
})

test('what cannot be opened rejects and changes nothing', async () => {
  await openApp()
  await expect(navigateTo('/nowhere')).rejects.toThrow()
  await expect(navigateTo('/mine')).rejects.toThrow()
  await expect(redirectTo('/mine')).rejects.toThrow()
  await expect(switchTab('/one')).rejects.toThrow()
  await expect(navigateBack()).rejects.toThrow()
  expect(pageStack).toHaveLength(1)
})

test('over ten pages the oldest above the first one goes, and "back" finds the others', async () => {
  await openApp()
  for (let i = 1; i <= 12; i++) await navigateTo(`/one?at=${i}`)
  expect(pageStack.map(({ query }) => query.at)).toEqual([undefined, ...'4 5 6 7 8 9 10 11 12'.split(' ')])
  await vi.waitFor(() => expect(location.search).toBe('?at=12'))
  history.back()
  await vi.waitFor(() => expect(location.search).toBe('?at=11'))
  await navigateBack(8)
  expect(pageStack.map(({ route }) => route)).toEqual(['home'])
})

test('the address follows the stack, and the browser’s back button is the back key', async () => {
  await openApp()
  await navigateTo('/one?a=1')
  await navigateTo('/two')
  await vi.waitFor(() => expect(location.pathname).toBe('/two'))

  stays = true
  history.back()
  await vi.waitFor(() => expect(life.at(-1)).toBe('two back'))
  await vi.waitFor(() => expect(location.pathname).toBe('/two'))
  expect(pageStack).toHaveLength(3)

  stays = false
  history.back()
  await vi.waitFor(() => expect(pageStack).toHaveLength(2))
  expect(location.pathname + location.search).toBe('/one?a=1')

  await switchTab('/mine?dropped=1')
  await vi.waitFor(() => expect(location.pathname + location.search).toBe('/mine'))
  expect(life).toContain('one unload')
  expect(life).not.toContain('home unload')
})

test('back on a lone page asks it first, then leads home', async () => {
  await openApp()
  await reLaunch('/one')
  await vi.waitFor(() => expect(life).toContain('one show'))
  stays = true
  history.back()
  await vi.waitFor(() => expect(life.at(-1)).toBe('one back'))
  await vi.waitFor(() => expect(history.state.position).toBe(0))
  expect(pageStack[0].route).toBe('one')
  stays = false
  // The browser drops a move that meets another page on its way.
  const go = vi.spyOn(history, 'go').mockImplementationOnce(() => {})
  history.back()
  await vi.waitFor(() => expect(pageStack[0].route).toBe('home'))
  await vi.waitFor(() => expect(location.pathname).toBe('/home'), 3000)
  go.mockRestore()
})

test('a page that fails leads back, one that does not arrive is asked for again', async () => {
  await openApp()
  await navigateTo('/broken')
  await vi.waitFor(() => expect(document.body.textContent).toMatch(/出错了.*boom/s))
  await tap('返回')
  expect(pageStack.map(({ route }) => route)).toEqual(['home'])

  await navigateTo('/distant')
  await vi.waitFor(() => expect(document.body.textContent).toContain('页面没有打开'))
  isReachable = true
  await tap('重试')
  await vi.waitFor(() => expect(life.at(-1)).toBe('distant show'))
})

test('whoever intercepts "back" keeps the page until it lets go', async () => {
  await openApp()
  await navigateTo('/one')
  const release = interceptBack(() => true)
  await navigateBack()
  expect(pageStack).toHaveLength(2)
  release()
  await navigateBack()
  expect(pageStack).toHaveLength(1)
})
