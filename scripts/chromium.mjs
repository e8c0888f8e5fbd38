import { spawnSync } from 'node:child_process'
import { accessSync, constants } from 'node:fs'
import { createRequire } from 'node:module'
import { homedir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { npm } from './npm.mjs'

const { env, platform } = process
/** Names of the browsers' programs on Linux. */
const LINUX_PROGRAMS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
  'microsoft-edge',
]

const isExecutable = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}

/**
 * Lists the paths where Chromium, Chrome or Edge may be installed. On Linux these are the folders of `PATH`, on macOS
 * and Windows the usual folders for apps.
 */
function listPossibleBrowserPaths() {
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
  return (env.PATH ?? '').split(delimiter).flatMap((folder) => LINUX_PROGRAMS.map((name) => join(folder, name)))
}

/**
 * Returns the path of the browser in `CHROMIUM_PATH`, or else of one that is installed on this machine. Returns
 * undefined if there is none.
 */
export const findChromium = () => env.CHROMIUM_PATH || listPossibleBrowserPaths().find(isExecutable)

/**
 * Downloads the browser of Playwright. Returns undefined if it can't run here, because small Linux systems may lack
 * libraries that it needs.
 */
async function downloadChromiumWithPlaywright() {
  const { chromium } = await import('playwright-core')
  const path = chromium.executablePath()
  if (!isExecutable(path)) {
    const playwrightCommand = join(
      dirname(createRequire(import.meta.url).resolve('playwright-core/package.json')),
      'cli.js',
    )
    spawnSync(process.execPath, [playwrightCommand, 'install', '--no-shell', 'chromium'], {
      stdio: ['ignore', 'inherit', 'ignore'],
    })
  }
  const canStartBrowser = () => platform !== 'linux' || spawnSync(path, ['--version']).status === 0
  return isExecutable(path) && canStartBrowser() ? path : undefined
}

/** Installs Chromium and a Chinese font on Debian and Ubuntu. Only works for the root user. */
function installChromiumWithApt() {
  if (process.getuid?.() !== 0 || spawnSync('apt-get', ['--version']).status !== 0) return
  const runApt = (...args) => spawnSync('apt-get', args, { stdio: ['ignore', 'ignore', 'inherit'] }).status === 0
  if (runApt('update') && runApt('install', '-y', 'chromium', 'fonts-noto-cjk')) return findChromium()
}

/** Installs an npm package that contains Chromium for Linux. */
async function installChromiumWithNpm() {
  const packageName = '@sparticuz/chromium'
  npm('install', '--no-save', '--no-audit', '--no-fund', `${packageName}@143`)
  const { default: chromium } = await import(packageName)
  return chromium.executablePath()
}

/** Returns the path of a browser for the tests. Installs one if there is none on this machine. */
export async function findOrInstallChromium() {
  const installedPath = findChromium()
  if (installedPath) return installedPath
  console.log('Found no Chrome, Edge or Chromium. Installing Chromium for the tests. This may take some minutes …')
  return (await downloadChromiumWithPlaywright()) ?? installChromiumWithApt() ?? installChromiumWithNpm()
}
