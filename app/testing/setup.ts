import { afterEach, beforeEach } from 'vitest'
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/parts.css'
import { startAppLife } from '../shell/app-life'
import { unmountAll } from './mount'

startAppLife()
beforeEach(() => localStorage.clear())
afterEach(unmountAll)
