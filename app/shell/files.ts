import { log } from './log'
import { canSave, clear, isSaved, remove, savedPath, write } from './saved-files'
import * as aside from './set-aside'
import { simulatedPhone } from './simulated-phone'

export { savedPath } from './saved-files'

/** Files that the user has just chosen: reading them through their address would copy them first. */
const chosen = new Map<string, Blob>()
/** An address for a chosen file. It ends with the app, or when the file is released. */
export function pathFor(file: Blob): string {
  const path = URL.createObjectURL(file)
  chosen.set(path, file)
  return path
}

/** The content of a file on this phone; fails when it is gone. */
export async function readFile(path: string): Promise<Blob> {
  const file = chosen.get(path)
  if (file) return file
  const reply = await fetch(path)
  // Around the packaged app on an iPhone, a film comes without any status.
  if (!reply.ok && reply.status) throw new Error('readFile:fail file not found')
  return reply.blob()
}

export const canSaveFiles = (): boolean => simulatedPhone.savesFiles ?? canSave()

/**
 * Keeps a temporary file for good. The answer is an address that works in pictures, videos and uploads
 * and outlives a reload.
 */
export async function saveFile(tempFilePath: string): Promise<string> {
  if (!canSaveFiles()) throw new Error('saveFile:fail no lasting files in this browser')
  const path = await write(await readFile(tempFilePath))
  releaseFile(tempFilePath)
  return path
}

/** What the user has chosen and only this run of the app has. */
const unsaved = new Set<string>()
function setUnsaved(path: string, isUnsaved: boolean): void {
  if (isUnsaved) unsaved.add(path)
  else unsaved.delete(path)
  // The browser asks whether the user really wants to leave.
  window.onbeforeunload = unsaved.size ? (event) => event.preventDefault() : null
}

/**
 * The same for a file that the user has chosen. Where there are no lasting addresses it has another one after the end of
 * the app, which `whereIs` tells. On a phone without any room the user is asked before the app ends.
 */
export async function keepFile(tempFilePath: string): Promise<string> {
  try {
    return await saveFile(tempFilePath)
  } catch {
    setUnsaved(tempFilePath, true)
    await readFile(tempFilePath)
      .then((file) => aside.setAside(tempFilePath, file))
      .then(() => setUnsaved(tempFilePath, false))
      .catch((error) => log('warn', 'shell/files', error))
    return tempFilePath
  }
}

/** The backend has the file: nothing would be lost with this copy. */
export const noteSent = (path: string): void => setUnsaved(path, false)

/** The present address of a chosen file; empty when the phone no longer has it. */
export async function whereIs(path: string): Promise<string> {
  if (path.startsWith(savedPath)) return (await isSaved(path)) ? path : ''
  if (!path.startsWith('blob:')) return path
  return readFile(path)
    .then(() => path)
    .catch(() => aside.recall(path, pathFor))
    .catch(() => '')
}

/** Whether a path leads to a file on this phone, which nobody else can open. */
export const isOnPhone = (path: string): boolean => path.startsWith(savedPath) || /^(blob:|https?:\/\/tmp\/)/.test(path)

/** Forgets a file that is no longer needed, temporary or saved. */
export function releaseFile(path: string): void {
  setUnsaved(path, false)
  chosen.delete(path)
  if (path.startsWith('blob:')) {
    URL.revokeObjectURL(path)
    void aside.forget(path)
  } else if (path.startsWith(savedPath)) void remove(path)
}

/** Removes those that nobody needs; answers how many bytes they took. */
export const clearSavedFiles = async (isNeeded: (path: string) => boolean): Promise<number> =>
  (await clear(isNeeded)) + (await aside.clear(isNeeded))

/** The files on this phone that a draft names. */
export const filesIn = (draft: unknown): string[] =>
  JSON.stringify(draft ?? null).match(new RegExp(`(blob:|${savedPath})[^"\\\\]+`, 'g')) ?? []

/** Where a page lies that ships beside the app. */
export const packagedPage = (name: string): string => `/static/${name}.html`
