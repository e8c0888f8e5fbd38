import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { npm } from './npm.mjs'

const { env, platform } = process
const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome', 'microsoft-edge']

const isProgram = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/** Where a browser of this family may be: Linux has it on the path, Mac and Windows in their usual places. */
function places() {
  if (platform === 'darwin') {
    const names = ['Google Chrome', 'Chromium', 'Microsoft Edge']
    return ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
      names.map((name) => join(folder, `${name}.app/Contents/MacOS/${name}`)),
    )
  }
  if (platform === 'win32') {
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(Boolean)
    return ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].flatMap((program) =>
      folders.map((folder) => join(folder, program)),
    )
  }
  return (env.PATH ?? '').split(delimiter).flatMap((folder) => NAMES.map((name) => join(folder, name)))
}

/** The browser of this machine, or the one that `CHROMIUM_PATH` names. */
export const findChromium = () => env.CHROMIUM_PATH || places().find(isProgram)

/** Lets Playwright fetch its own. On a bare Linux that may lack libraries, and does not start. */
async function fetchWithPlaywright() {
  const { chromium } = await import('playwright-core')
  const path = chromium.executablePath()
  if (!isProgram(path)) {
    const client = join(dirname(createRequire(import.meta.url).resolve('playwright-core/package.json')), 'cli.js')
    spawnSync(process.execPath, [client, 'install', '--no-shell', 'chromium'], {
      stdio: ['ignore', 'inherit', 'ignore'],
    })
  }
  const starts = () => platform !== 'linux' || spawnSync(path, ['--version']).status === 0
  return isProgram(path) && starts() ? path : undefined
}

function installForDebian() {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).status !== 0) return
  const run = (...args) => spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'] }).status === 0
  if (run('update') && run('install', '-y', 'chromium', 'fonts-noto-cjk')) return findChromium()
}

/** One that an npm package carries, for Linux. */
async function installFromNpm() {
  const packageName = '@sparticuz/chromium'
  npm('install', '--no-save', '--no-audit', '--no-fund', `${packageName}@143`)
  const { default: packed } = await import(packageName)
  return packed.executablePath()
}

/** The browser of this machine; where there is none, gets one. */
export async function ensureChromium() {
  const found = findChromium()
  if (found) return found
  console.log('No Chrome, Edge or Chromium found: getting one for the tests, which may take some minutes.')
  return (await fetchWithPlaywright()) ?? installForDebian() ?? installFromNpm()
}
