import { isAndroid, plugins } from './native/capacitor'
import type * as Browser from './saved-files.ts'
import { storage } from './storage'

/** In a package the phone's own file system keeps the files; the frame answers their addresses. */
const FOLDER = 'saved-files/'
/** An iPhone would copy the other one to the user's cloud. */
const DIRECTORY = isAndroid ? 'DATA' : 'LIBRARY_NO_CLOUD'
const placeOf = (name: string) => ({ path: FOLDER + name, directory: DIRECTORY })

/** Bytes that go over to the phone at a time: a film does not fit into the memory as text. */
const PIECE = 1 << 20

/** Known once `findSavedFiles` has answered. */
export let savedPath: typeof Browser.savedPath = ''

const KNOWN_PATH = 'saved_files_path'

/** To be called before the app starts. */
export async function findSavedFiles(): Promise<void> {
  const { uri } = await plugins.Filesystem.getUri(placeOf(''))
  savedPath = new URL(window.Capacitor.convertFileSrc(uri), location.href).pathname.replace(/\/?$/, '/')
  const before = storage.get<string>(KNOWN_PATH)
  if (before === savedPath) return
  // An iPhone moves the app's files with every update: drafts and all else that names them must follow.
  if (before) {
    for (const key of storage.keys()) {
      const text = storage.getText(key)!
      if (text.includes(before)) localStorage.setItem(key, text.replaceAll(before, savedPath))
    }
  }
  storage.trySet(KNOWN_PATH, savedPath)
}

/** How the phone's other parts call a saved file. */
export const uriOf = (path: string): string => path.replace('/_capacitor_file_', 'file://')

export const canSave: typeof Browser.canSave = () => true

const toBase64 = (piece: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })

export const write: typeof Browser.write = async (file) => {
  // The frame knows by the ending what a file is.
  const ending = file.type.split('/')[1]?.replace('quicktime', 'mov').replace(/\W.*/, '') || 'bin'
  const name = `${crypto.randomUUID()}.${ending}`
  const place = placeOf(name)
  await plugins.Filesystem.writeFile({ ...place, data: await toBase64(file.slice(0, PIECE)), recursive: true })
  for (let from = PIECE; from < file.size; from += PIECE) {
    await plugins.Filesystem.appendFile({ ...place, data: await toBase64(file.slice(from, from + PIECE)) })
  }
  return savedPath + name
}

export const isSaved: typeof Browser.isSaved = (path) =>
  plugins.Filesystem.stat(placeOf(path.slice(savedPath.length))).then(
    () => true,
    () => false,
  )

export const remove: typeof Browser.remove = (path) =>
  // It may have gone before.
  plugins.Filesystem.deleteFile(placeOf(path.slice(savedPath.length))).catch(() => {})

export const clear: typeof Browser.clear = async (isNeeded) => {
  // The folder comes with the first file.
  const { files } = await plugins.Filesystem.readdir(placeOf('')).catch(() => ({ files: [] }))
  const unneeded = files.filter(({ name }) => !isNeeded(savedPath + name))
  await Promise.all(unneeded.map(({ name }) => remove(savedPath + name)))
  return unneeded.reduce((bytes, { size }) => bytes + size, 0)
}
