import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { BrowserContext } from 'playwright-core'

/** The address that the packaged app is built with; the walk's backend stands behind it. */
export const SERVICE = 'http://service.test'

export interface FrameOptions {
  platform: 'android' | 'ios'
  /** Where the build lies. */
  app: string
  backend: string
  /** What `window.phone` begins with. */
  phone?: Partial<Phone>
}

/** How the stand-in phone behaves, and what it has been told. */
export interface Phone {
  /** Calls to the plugins, such as "StatusBar.setStyle", with what came with them. */
  calls: [name: string, options: Record<string, string>][]
  /** Answers by the same names; an Error is a refusal. */
  answers: Record<string, unknown>
  /** Something happens on the phone: `tell('App', 'backButton')`. */
  tell(plugin: string, event: string, what?: unknown): void
}
declare global {
  interface Window {
    phone: Phone
  }
}

/** Stands in for Capacitor: the pages come from the phone, and the plugins answer as they do there. */
export async function putInFrame(context: BrowserContext, { platform, app, backend, phone }: FrameOptions) {
  const origin = platform === 'android' ? 'https://localhost' : 'http://localhost'
  /** The phone's files by their address; `storeFile` is what writes them. */
  const files = new Map<string, Buffer>()
  await context.exposeFunction('storeFile', (path: string, data: string | null, isMore: boolean) => {
    if (data === null) return files.delete(path)
    const piece = Buffer.from(data, 'base64')
    files.set(path, isMore ? Buffer.concat([files.get(path)!, piece]) : piece)
  })
  await context.route(`${origin}/**`, async (route) => {
    const { pathname } = new URL(route.request().url())
    const kept = files.get(pathname)
    if (kept) return route.fulfill({ body: kept, contentType: 'image/png' })
    const file = join(app, pathname)
    // As in the frame: what has no ending is a page of the app.
    if (!/\.\w+$/.test(pathname)) return route.fulfill({ path: join(app, 'index.html') })
    if (!existsSync(file)) return route.fulfill({ status: 404 })
    if (!/\.(js|html)$/.test(file)) return route.fulfill({ path: file })
    const text = (await readFile(file, 'utf8')).replaceAll(SERVICE, backend)
    return route.fulfill({ body: text, contentType: file.endsWith('js') ? 'text/javascript' : 'text/html' })
  })
  await context.addInitScript(standIn, { platform, phone: phone ?? {} })
  return { origin, files }
}

/** Runs in the page, before its own scripts. */
function standIn({ platform, phone }: { platform: string; phone: Partial<Phone> }) {
  const ROOT = '/_capacitor_file_/data/app/'
  const storeFile = (window as unknown as { storeFile: (...given: unknown[]) => Promise<void> }).storeFile
  const listeners = new Map<string, ((what: unknown) => void)[]>()
  const heard = (name: string) => listeners.get(name) ?? listeners.set(name, []).get(name)!
  window.phone = {
    calls: [],
    tell: (plugin, event, what) => heard(`${plugin}.${event}`).forEach((hear) => hear(what)),
    ...phone,
    answers: {
      'Network.getStatus': { connected: true, connectionType: 'wifi' },
      'StatusBar.getInfo': { height: 24 },
      'Camera.checkPermissions': { camera: 'prompt', photos: 'granted' },
      'Media.getAlbumsPath': { path: '/storage/media' },
      'Filesystem.getUri': { uri: 'file:///data/app/saved-files' },
      'Filesystem.readdir': { files: [] },
      ...phone.answers,
    },
  }
  const files: Record<string, (options: Record<string, string>) => Promise<void>> = {
    'Filesystem.writeFile': ({ path, data }) => storeFile(ROOT + path, data, false),
    'Filesystem.appendFile': ({ path, data }) => storeFile(ROOT + path, data, true),
    'Filesystem.deleteFile': ({ path }) => storeFile(ROOT + path, null),
  }
  const plugin = (name: string) =>
    new Proxy({} as Record<string, unknown>, {
      get: (_, method: string) =>
        method === 'addListener'
          ? (event: string, hear: (what: unknown) => void) => {
              const all = heard(`${name}.${event}`)
              all.push(hear)
              return { remove: () => all.splice(all.indexOf(hear), 1) }
            }
          : async (options: Record<string, string> = {}) => {
              const call = `${name}.${method}`
              const brief = Object.entries(options).map(([key, value]) => [key, String(value).slice(0, 200)])
              window.phone.calls.push([call, Object.fromEntries(brief)])
              await files[call]?.(options)
              const answer = window.phone.answers[call]
              if (answer instanceof Error) throw answer
              return answer
            },
    })
  const plugins = new Proxy({}, { get: (_, name: string) => plugin(name) })
  Object.assign(window, {
    Capacitor: {
      getPlatform: () => platform,
      convertFileSrc: (uri: string) => uri.replace('file://', `${location.origin}/_capacitor_file_`),
      Plugins: plugins,
    },
  })
}
