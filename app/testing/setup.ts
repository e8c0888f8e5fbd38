import { afterEach, beforeEach, vi } from 'vitest'
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/parts.css'
import { watchAppVisibility } from '../shell/app-life'
import { unmountAll } from './mount'

// Requests to the backend fail, unless the running test has replaced it with `stubBackend`.
const { fetch } = window
window.fetch = async (url, init) => {
  if (String(url).includes('/api/')) throw new TypeError('no backend in this test')
  return fetch(url, init)
}

// The default of one second is too short on a busy machine.
const MAX_WAIT_MS = 10_000
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options = MAX_WAIT_MS) => waitFor(check, options)
vi.waitUntil = (check, options = MAX_WAIT_MS) => waitUntil(check, options)

// Signs out the user of the previous test file, because some modules read the user as soon as they are imported.
localStorage.clear()
watchAppVisibility()
beforeEach(() => localStorage.clear())
afterEach(unmountAll)
