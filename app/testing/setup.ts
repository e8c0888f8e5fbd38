import { afterEach, beforeEach, vi } from 'vitest'
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/parts.css'
import { startAppLife } from '../shell/app-life'
import { unmountAll } from './mount'

// Only `stubBackend` answers. Whoever asks without it, or after the end of its test, finds a dead network.
const { fetch } = window
window.fetch = async (address, init) => {
  if (String(address).includes('/api/')) throw new TypeError('no backend in this test')
  return fetch(address, init)
}

// On a busy machine things take longer than the usual second.
const MOST = 10_000
const { waitFor, waitUntil } = vi
vi.waitFor = (check, options = MOST) => waitFor(check, options)
vi.waitUntil = (check, options = MOST) => waitUntil(check, options)

// The user of the file before may still be signed in, and some modules look for one as soon as they are read.
localStorage.clear()
startAppLife()
beforeEach(() => localStorage.clear())
afterEach(unmountAll)
