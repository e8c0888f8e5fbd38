import { log } from './log'
import {
  hasFileStorage,
  removeUnneededSavedFiles,
  isFileSaved,
  removeSavedFile,
  savedFilesPath,
  writeSavedFile,
} from './saved-files'
import * as fileDatabase from './file-database'
import { simulatedPhone } from './simulated-phone'

export { savedFilesPath } from './saved-files'

/**
 * Files that the user has just chosen, by their temporary address. Reading them through the address would copy them.
 */
const chosenFiles = new Map<string, Blob>()
/** Creates a temporary address for a chosen file. It is valid until the app is closed or `removeLocalFile` is called. */
export function createTempPath(file: Blob): string {
  const path = URL.createObjectURL(file)
  chosenFiles.set(path, file)
  return path
}

/** Reads a file on this phone. Rejects if it no longer exists. */
export async function readFile(path: string): Promise<Blob> {
  const file = chosenFiles.get(path)
  if (file) return file
  const reply = await fetch(path)
  // In the packaged app on iPhones, the status of videos is 0.
  if (!reply.ok && reply.status) throw new Error('readFile:fail file not found')
  return reply.blob()
}

/** Whether files can be saved with a lasting address. */
export const canSaveFiles = (): boolean => simulatedPhone.savesFiles ?? hasFileStorage()

/**
 * Saves a temporary file and returns its new address, which stays valid after a reload. Pictures, videos and uploads
 * can use it.
 */
export async function saveFile(tempFilePath: string): Promise<string> {
  if (!canSaveFiles()) throw new Error('saveFile:fail no lasting files in this browser')
  const path = await writeSavedFile(await readFile(tempFilePath))
  removeLocalFile(tempFilePath)
  return path
}

/** Chosen files that could not be saved and will be lost when the app is closed. */
const unsavedPaths = new Set<string>()
/** Notes whether a file would be lost. As long as there are such files, the browser asks before it closes the app. */
function setFileUnsaved(path: string, isUnsaved: boolean): void {
  if (isUnsaved) unsavedPaths.add(path)
  else unsavedPaths.delete(path)
  window.onbeforeunload = unsavedPaths.size ? (event) => event.preventDefault() : null
}

/**
 * Saves a file that the user has chosen and returns its address. Never rejects. If the browser has no lasting
 * addresses, the address changes when the app is opened again, and `findCurrentFilePath` returns the new one. If there
 * is no space for the file, the browser asks the user before it closes the app.
 */
export async function saveChosenFile(tempFilePath: string): Promise<string> {
  try {
    return await saveFile(tempFilePath)
  } catch {
    setFileUnsaved(tempFilePath, true)
    await readFile(tempFilePath)
      .then((file) => fileDatabase.storeFile(tempFilePath, file))
      .then(() => setFileUnsaved(tempFilePath, false))
      .catch((error) => log('warn', 'shell/files', error))
    return tempFilePath
  }
}

/** Notes that the backend has a file, so that the browser no longer warns about losing it. */
export const markFileSent = (path: string): void => setFileUnsaved(path, false)

/**
 * Returns the current address of a chosen file, or an empty text if the phone no longer has the file. `oldPath` may be
 * an address from an earlier run of the app.
 */
export async function findCurrentFilePath(oldPath: string): Promise<string> {
  if (oldPath.startsWith(savedFilesPath)) return (await isFileSaved(oldPath)) ? oldPath : ''
  if (!oldPath.startsWith('blob:')) return oldPath
  return readFile(oldPath)
    .then(() => oldPath)
    .catch(() => fileDatabase.findStoredFilePath(oldPath, createTempPath))
    .catch(() => '')
}

/** Whether a path belongs to a file on this phone, which other users cannot open. */
export const isLocalFile = (path: string): boolean =>
  path.startsWith(savedFilesPath) || /^(blob:|https?:\/\/tmp\/)/.test(path)

/** Deletes a temporary or saved file that is no longer needed. */
export function removeLocalFile(path: string): void {
  setFileUnsaved(path, false)
  chosenFiles.delete(path)
  if (path.startsWith('blob:')) {
    URL.revokeObjectURL(path)
    void fileDatabase.removeStoredFile(path)
  } else if (path.startsWith(savedFilesPath)) void removeSavedFile(path)
}

/** Deletes the saved files that are not needed. Returns their size in bytes. */
export const removeUnneededFiles = async (isNeeded: (path: string) => boolean): Promise<number> =>
  (await removeUnneededSavedFiles(isNeeded)) + (await fileDatabase.removeUnneededStoredFiles(isNeeded))

/** Returns the paths of all local files that a draft contains. */
export const findLocalFilePaths = (draft: unknown): string[] =>
  JSON.stringify(draft ?? null).match(new RegExp(`(blob:|${savedFilesPath})[^"\\\\]+`, 'g')) ?? []

/** Returns the path of a static HTML page that is part of the app. */
export const buildStaticPagePath = (name: string): string => `/static/${name}.html`
