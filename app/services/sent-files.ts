import { reactive } from 'vue'
import { isOnPhone, whereIs } from '../shell/files'
import { showToast } from '../shell/overlays'
import { storage } from '../shell/storage'
import { uploadFile } from './upload'

/** ms. After a day a backend may remove what no record names, and whoever fills in a record takes their time. */
const KEPT = 20 * 3_600_000
const KEY = 'sent_files'

/**
 * Where the backend has files of this phone, by their paths. A draft holds paths alone and asks for the addresses when
 * its record is saved: so nothing is lost in one that lies for days, and nothing is sent twice in a day, also when the
 * app has ended meanwhile.
 */
const sent = reactive(new Map(storage.get<[path: string, file: { url: string; at: number }][]>(KEY)))

/** Empty when the backend lacks the file, or soon may. An address is its own. */
export function addressOf(path: string): string {
  if (!isOnPhone(path)) return path
  const { url = '', at = 0 } = sent.get(path) ?? {}
  return Math.abs(Date.now() - at) < KEPT ? url : ''
}

function note(path: string, url: string, at = Date.now()): string {
  sent.set(path, { url, at })
  for (const old of sent.keys()) if (!addressOf(old)) sent.delete(old)
  storage.trySet(KEY, [...sent])
  return url
}

const underWay = new Map<string, Promise<string>>()

/** The address of a file, which is sent first where the backend lacks it. */
export function sendFile(path: string, directory?: string): Promise<string> {
  const known = addressOf(path)
  if (known) return Promise.resolve(known)
  const sending =
    underWay.get(path) ??
    uploadFile({ filePath: path, directory })
      .then((url) => note(path, url))
      .finally(() => underWay.delete(path))
  underWay.set(path, sending)
  return sending
}

/** What leads to a file now: its path, else the address of what was sent. */
async function find(path: string): Promise<string> {
  const now = await whereIs(path)
  const known = sent.get(path)
  if (now !== path && now && known) note(now, known.url, known.at)
  return now || addressOf(path)
}

/**
 * For a draft that has come back: tells what leads to each of its files now, and "" for what is lost. The user hears of
 * that.
 */
export async function findFiles(paths: string[]): Promise<(path: string) => string> {
  const found = new Map(await Promise.all(paths.map(async (path) => [path, await find(path)] as const)))
  const lost = [...found].filter(([path, now]) => path && !now).length
  if (lost) showToast({ title: `有${lost}个文件没能留在手机上，请重新选择`, duration: 3000 })
  return (path) => found.get(path) ?? path
}
