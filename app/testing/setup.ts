import { afterEach, beforeEach } from 'vitest'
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

startAppLife()
beforeEach(() => localStorage.clear())
afterEach(unmountAll)
