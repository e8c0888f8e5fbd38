import { afterEach, expect, test, vi } from 'vitest'
import { HOME_PAGE } from '../first-pages'
import { allPages } from '../testing/all-pages'
import { pageStack, startRouter, topPage } from '../shell/page-stack'
import { simulatedPhone } from '../shell/simulated-phone'
import { storage } from '../shell/storage'
import { vibrateShort } from '../shell/system'
import { stubBackend } from '../testing/backend'
import { startServices } from './app-start'
import { savePendingLink } from './outside-links'
import { saveLoginData } from './session'

const NOTICES = '/pagesF/message/message'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('opens a pending link after the start, and renews the token whenever the app is shown', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', class {})
  const calls = stubBackend({})
  const refreshes = () => calls.filter(({ path }) => path.endsWith('/refresh-token')).length
  const vibrate = vi.spyOn(navigator, 'vibrate')
  saveLoginData({ userId: 1, accessToken: 'a', refreshToken: 'b', expiresTime: Date.now() + 60_000 })
  simulatedPhone.launchOptions = { page: NOTICES }
  simulatedPhone.hideApp()
  pageStack.splice(0)
  history.replaceState(null, '', '/')
  void startRouter(allPages, { entry: HOME_PAGE })

  startServices()
  simulatedPhone.showApp()
  await vi.advanceTimersByTimeAsync(599)
  expect(pageStack).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(`/${topPage()?.route}`).toBe(NOTICES)
  await vi.waitFor(() => expect(refreshes()).toBeGreaterThan(0), { interval: 0 })
  const before = refreshes()

  savePendingLink(HOME_PAGE)
  simulatedPhone.hideApp()
  simulatedPhone.showApp()
  await vi.advanceTimersByTimeAsync(2000)
  expect(storage.get('PUSH_REDIRECT_PATH')).toBe(HOME_PAGE)
  await vi.waitFor(() => expect(refreshes()).toBeGreaterThan(before), { interval: 0 })
  vibrateShort()
  expect(vibrate).not.toHaveBeenCalled()
})
