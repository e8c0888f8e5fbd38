import { isAndroid, plugins } from './native/capacitor'
import type * as Browser from './saved-files.ts'
import { storage } from './storage'

/** Folder with the saved files. The packaged app saves them in the phone's file system. */
const FOLDER = 'saved-files/'
/** On iPhones, files in the directory DATA would be copied to the user's cloud storage. */
const DIRECTORY = isAndroid ? 'DATA' : 'LIBRARY_NO_CLOUD'
const getFileLocation = (name: string) => ({ path: FOLDER + name, directory: DIRECTORY })

/** Files are written in chunks of this size, because the text of a whole video does not fit into the memory. */
const CHUNK_BYTES = 1 << 20

/** The address of each saved file begins with this path. It is empty until `updateSavedFilesPath` has finished. */
export let savedFilesPath: typeof Browser.savedFilesPath = ''

const LAST_PATH_KEY = 'saved_files_path'

/** Finds out the path of the folder with the saved files. Must run before the app starts. */
export async function updateSavedFilesPath(): Promise<void> {
  const { uri } = await plugins.Filesystem.getUri(getFileLocation(''))
  savedFilesPath = new URL(window.Capacitor.convertFileSrc(uri), location.href).pathname.replace(/\/?$/, '/')
  const previousPath = storage.get<string>(LAST_PATH_KEY)
  if (previousPath === savedFilesPath) return
  // An iPhone moves the app's files with each update. Drafts and other stored values must then get the new paths.
  if (previousPath) {
    for (const key of storage.keys()) {
      const text = storage.getText(key)!
      if (text.includes(previousPath)) localStorage.setItem(key, text.replaceAll(previousPath, savedFilesPath))
    }
  }
  storage.trySet(LAST_PATH_KEY, savedFilesPath)
}

/** Turns the address of a saved file into the `file://` address that native plugins need. */
export const toFileUri = (path: string): string => path.replace('/_capacitor_file_', 'file://')

export const hasFileStorage: typeof Browser.hasFileStorage = () => true

const toBase64 = (chunk: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '')
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(chunk)
  })

export const writeSavedFile: typeof Browser.writeSavedFile = async (file) => {
  // The packaged app finds out the type of a file from its extension.
  const extension = file.type.split('/')[1]?.replace('quicktime', 'mov').replace(/\W.*/, '') || 'bin'
  const name = `${crypto.randomUUID()}.${extension}`
  const location = getFileLocation(name)
  await plugins.Filesystem.writeFile({ ...location, data: await toBase64(file.slice(0, CHUNK_BYTES)), recursive: true })
  for (let from = CHUNK_BYTES; from < file.size; from += CHUNK_BYTES) {
    await plugins.Filesystem.appendFile({ ...location, data: await toBase64(file.slice(from, from + CHUNK_BYTES)) })
  }
  return savedFilesPath + name
}

export const isFileSaved: typeof Browser.isFileSaved = (path) =>
  plugins.Filesystem.stat(getFileLocation(path.slice(savedFilesPath.length))).then(
    () => true,
    () => false,
  )

export const removeSavedFile: typeof Browser.removeSavedFile = (path) =>
  // Ignores errors, because the file may already be deleted.
  plugins.Filesystem.deleteFile(getFileLocation(path.slice(savedFilesPath.length))).catch(() => {})

export const removeUnneededSavedFiles: typeof Browser.removeUnneededSavedFiles = async (isNeeded) => {
  // The folder does not exist before the first file is saved.
  const { files } = await plugins.Filesystem.readdir(getFileLocation('')).catch(() => ({ files: [] }))
  const unneeded = files.filter(({ name }) => !isNeeded(savedFilesPath + name))
  await Promise.all(unneeded.map(({ name }) => removeSavedFile(savedFilesPath + name)))
  return unneeded.reduce((bytes, { size }) => bytes + size, 0)
}
