import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { beforeAll } from 'vitest'
import { buildPackagedApp, root } from '../scripts/prepare.mjs'
import { backend, createPhone, type PhoneOptions } from './phone'

/** Simulates Capacitor, the framework around the packaged app, and records what the app does with its plugins. */
export interface CapacitorSimulation {
  platform: 'android' | 'ios'
  /**
   * Calls of plugin methods, such as "StatusBar.setStyle". Each value in the options is shortened to 200 characters.
   */
  calls: [name: string, options: Record<string, string>][]
  /** What the plugin methods return, by their names, such as "Network.getStatus". */
  results: Record<string, unknown>
  /** Simulates an event of a plugin, for example `emitPluginEvent('App', 'backButton')`. */
  emitPluginEvent(plugin: string, event: string, data?: unknown): void
}
declare global {
  interface Window {
    phone: CapacitorSimulation
  }
}

const APP_FOLDER = 'node_modules/.cache/packaged-app'
/** The backend's URL in the built app. Tests replace it with the URL of their own backend. */
const SERVICE_URL = 'http://service.test'
const ORIGIN = 'https://localhost'
const FILES_PATH = '/_capacitor_file_'

async function buildAppForTests() {
  process.env.VITE_SERVICE_HOST = SERVICE_URL
  await buildPackagedApp(APP_FOLDER)
  delete process.env.VITE_SERVICE_HOST
}
beforeAll(buildAppForTests, 120_000)

/**
 * Serves the pages of the built app, and the files that the app has written with the Filesystem plugin. Returns these
 * files by their paths.
 */
async function serveBuiltApp(context: BrowserContext) {
  const files = new Map<string, Buffer>()
  await context.exposeFunction('writeFile', (path: string, data: string | null, isAppended: boolean) => {
    const newBytes = Buffer.from(data ?? '', 'base64')
    if (data === null) files.delete(path)
    else files.set(path, isAppended ? Buffer.concat([files.get(path)!, newBytes]) : newBytes)
  })
  await context.route(`${ORIGIN}/**`, async (route) => {
    const { pathname } = new URL(route.request().url())
    const writtenFile = files.get(pathname.replace(FILES_PATH, ''))
    if (writtenFile) return route.fulfill({ body: writtenFile })
    // Paths without a file extension are pages of the app.
    const file = join(root, APP_FOLDER, /\.\w+$/.test(pathname) ? pathname : 'index.html')
    if (!existsSync(file)) return route.fulfill({ status: 404 })
    if (!file.endsWith('.js')) return route.fulfill({ path: file })
    const code = (await readFile(file, 'utf8')).replaceAll(SERVICE_URL, backend.url)
    return route.fulfill({ body: code, contentType: 'text/javascript' })
  })
  return files
}

/**
 * Opens a browser window that behaves like a phone with the packaged app. On Android, the user must still accept the
 * privacy prompt.
 */
export async function createPhoneWithPackagedApp({
  platform,
  ...options
}: PhoneOptions & Pick<CapacitorSimulation, 'platform'>) {
  const { page, phone: context } = await createPhone(options)
  // Without this permission, the browser would block requests to the backend on this computer.
  await context.grantPermissions(['local-network-access'])
  const files = await serveBuiltApp(context)
  await context.addInitScript(addCapacitorSimulation, platform)
  const openPath = (path = '/') => page.goto(ORIGIN + path)
  const emitPluginEvent = (plugin: string, event: string, data?: unknown) =>
    page.evaluate((options) => window.phone.emitPluginEvent(...options), [plugin, event, data] as [
      string,
      string,
      unknown,
    ])
  /** Returns the options of all calls of a plugin method, such as "App.exitApp". */
  const getPluginCalls = (methodName: string) =>
    page.evaluate(
      (wantedMethod) =>
        window.phone.calls.filter(([calledMethod]) => calledMethod === wantedMethod).map(([, options]) => options),
      methodName,
    )
  return { page, context, files, openPath, emitPluginEvent, getPluginCalls }
}

/** Adds the simulation of Capacitor to the page. It runs in the page, before the app's own scripts. */
function addCapacitorSimulation(platform: CapacitorSimulation['platform']) {
  type WriteFile = (path: string, data: string | null, isAppended?: boolean) => Promise<void>
  const { writeFile } = window as unknown as { writeFile: WriteFile }
  const listenersByEvent = new Map<string, ((data: unknown) => void)[]>()
  const getListeners = (event: string) => listenersByEvent.get(event) ?? listenersByEvent.set(event, []).get(event)!
  function emitPluginEvent(plugin: string, event: string, data?: unknown) {
    for (const listener of getListeners(`${plugin}.${event}`)) listener(data)
  }
  const folder = localStorage.getItem('test_folder') ?? '/data/1'
  window.phone = {
    platform,
    calls: [],
    emitPluginEvent,
    results: {
      'Network.getStatus': { connected: true, connectionType: 'wifi' },
      'StatusBar.getInfo': { height: 24 },
      'Camera.checkPermissions': { camera: 'prompt', photos: 'granted' },
      'Media.getAlbumsPath': { path: '/albums' },
      'Share.share': { activityType: 'com.apple.UIKit.activity.SaveToCameraRoll' },
      'Filesystem.getUri': { uri: `file://${folder}/saved-files` },
      'Filesystem.readdir': { files: [] },
    },
  }
  const fileMethods: Record<string, (options: Record<string, string>) => Promise<void>> = {
    'Filesystem.writeFile': ({ path, data }) => writeFile(`${folder}/${path}`, data!),
    'Filesystem.appendFile': ({ path, data }) => writeFile(`${folder}/${path}`, data!, true),
    'Filesystem.deleteFile': ({ path }) => writeFile(`${folder}/${path}`, null),
  }
  async function callPluginMethod(name: string, options: Record<string, string> = {}) {
    const shortOptions = Object.entries(options).map(([key, value]) => [key, String(value).slice(0, 200)])
    window.phone.calls.push([name, Object.fromEntries(shortOptions)])
    await fileMethods[name]?.(options)
    return window.phone.results[name]
  }
  function addEventListener(event: string, listener: (data: unknown) => void) {
    const eventListeners = getListeners(event)
    eventListeners.push(listener)
    return { remove: () => eventListeners.splice(eventListeners.indexOf(listener), 1) }
  }
  function simulatePlugin(plugin: string) {
    const getPluginMethod = (_plugin: object, methodName: string) =>
      methodName === 'addListener'
        ? (event: string, listener: (data: unknown) => void) => addEventListener(`${plugin}.${event}`, listener)
        : (options?: Record<string, string>) => callPluginMethod(`${plugin}.${methodName}`, options)
    return new Proxy({}, { get: getPluginMethod })
  }
  Object.assign(window, {
    Capacitor: {
      getPlatform: () => platform,
      convertFileSrc: (uri: string) => uri.replace('file://', `${location.origin}/_capacitor_file_`),
      Plugins: new Proxy({}, { get: (_, plugin: string) => simulatePlugin(plugin) }),
    },
  })
}
