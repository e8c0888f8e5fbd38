import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { beforeAll } from 'vitest'
import { buildForPhones, root } from '../scripts/prepare.mjs'
import { backend, takePhone, type PhoneOptions } from './phone'

/** How the stand-in for a phone behaves, and what it has been told. */
export interface Phone {
  platform: 'android' | 'ios'
  /** Calls to the plugins, such as "StatusBar.setStyle", with the beginning of what came with them. */
  calls: [name: string, options: Record<string, string>][]
  /** Answers by the same names. */
  answers: Record<string, unknown>
  /** Something happens on the phone: `tell('App', 'backButton')`. */
  tell(plugin: string, event: string, what?: unknown): void
}
declare global {
  interface Window {
    phone: Phone
  }
}

const APP = 'node_modules/.cache/packaged-app'
/** The build names a service; behind it stands the backend of the walk. */
const SERVICE = 'http://service.test'
const ORIGIN = 'https://localhost'
const FILES = '/_capacitor_file_'

beforeAll(async () => {
  process.env.VITE_SERVICE_HOST = SERVICE
  await buildForPhones(APP)
  delete process.env.VITE_SERVICE_HOST
}, 120_000)

/** The pages come from the phone, and so do the files that the app has written there. */
async function servePages(context: BrowserContext) {
  const files = new Map<string, Buffer>()
  await context.exposeFunction('writeFile', (path: string, data: string | null, isMore: boolean) => {
    const piece = Buffer.from(data ?? '', 'base64')
    if (data === null) files.delete(path)
    else files.set(path, isMore ? Buffer.concat([files.get(path)!, piece]) : piece)
  })
  await context.route(`${ORIGIN}/**`, async (route) => {
    const { pathname } = new URL(route.request().url())
    const written = files.get(pathname.replace(FILES, ''))
    if (written) return route.fulfill({ body: written })
    // What has no ending is a page of the app.
    const file = join(root, APP, /\.\w+$/.test(pathname) ? pathname : 'index.html')
    if (!existsSync(file)) return route.fulfill({ status: 404 })
    if (!file.endsWith('.js')) return route.fulfill({ path: file })
    const code = (await readFile(file, 'utf8')).replaceAll(SERVICE, backend.url)
    return route.fulfill({ body: code, contentType: 'text/javascript' })
  })
  return files
}

/** A phone with the packaged app, which a stand-in for Capacitor surrounds. Nobody has been asked for anything yet. */
export async function takePackagedPhone({ platform, ...options }: PhoneOptions & Pick<Phone, 'platform'>) {
  const { page, phone: context } = await takePhone(options)
  // It reaches the backend on this computer.
  await context.grantPermissions(['local-network-access'])
  const files = await servePages(context)
  await context.addInitScript(surround, platform)
  const open = (path = '/') => page.goto(ORIGIN + path)
  const tell = (plugin: string, event: string, what?: unknown) =>
    page.evaluate((given) => window.phone.tell(...given), [plugin, event, what] as [string, string, unknown])
  /** What came with each call of that name. */
  const callsOf = (name: string) =>
    page.evaluate((wanted) => window.phone.calls.filter(([call]) => call === wanted).map(([, given]) => given), name)
  return { page, context, files, open, tell, callsOf }
}

/** Runs in the page, before its own scripts. */
function surround(platform: Phone['platform']) {
  type Write = (path: string, data: string | null, isMore?: boolean) => Promise<void>
  const { writeFile } = window as unknown as { writeFile: Write }
  const hearers = new Map<string, ((what: unknown) => void)[]>()
  const hearersOf = (name: string) => hearers.get(name) ?? hearers.set(name, []).get(name)!
  const folder = localStorage.getItem('test_folder') ?? '/data/1'
  window.phone = {
    platform,
    calls: [],
    tell: (plugin, event, what) => hearersOf(`${plugin}.${event}`).forEach((hear) => hear(what)),
    answers: {
      'Network.getStatus': { connected: true, connectionType: 'wifi' },
      'StatusBar.getInfo': { height: 24 },
      'Camera.checkPermissions': { camera: 'prompt', photos: 'granted' },
      'Media.getAlbumsPath': { path: '/albums' },
      'Share.share': { activityType: 'com.apple.UIKit.activity.SaveToCameraRoll' },
      'Filesystem.getUri': { uri: `file://${folder}/saved-files` },
      'Filesystem.readdir': { files: [] },
    },
  }
  const writes: Record<string, (given: Record<string, string>) => Promise<void>> = {
    'Filesystem.writeFile': ({ path, data }) => writeFile(`${folder}/${path}`, data!),
    'Filesystem.appendFile': ({ path, data }) => writeFile(`${folder}/${path}`, data!, true),
    'Filesystem.deleteFile': ({ path }) => writeFile(`${folder}/${path}`, null),
  }
  async function call(name: string, given: Record<string, string> = {}) {
    const brief = Object.entries(given).map(([key, value]) => [key, String(value).slice(0, 200)])
    window.phone.calls.push([name, Object.fromEntries(brief)])
    await writes[name]?.(given)
    return window.phone.answers[name]
  }
  function listen(name: string, hear: (what: unknown) => void) {
    const all = hearersOf(name)
    all.push(hear)
    return { remove: () => all.splice(all.indexOf(hear), 1) }
  }
  const pluginOf = (plugin: string) =>
    new Proxy(
      {},
      {
        get: (_, method: string) =>
          method === 'addListener'
            ? (event: string, hear: (what: unknown) => void) => listen(`${plugin}.${event}`, hear)
            : (given?: Record<string, string>) => call(`${plugin}.${method}`, given),
      },
    )
  Object.assign(window, {
    Capacitor: {
      getPlatform: () => platform,
      convertFileSrc: (uri: string) => uri.replace('file://', `${location.origin}/_capacitor_file_`),
      Plugins: new Proxy({}, { get: (_, plugin: string) => pluginOf(plugin) }),
    },
  })
}
