import { canSave, remove, savedPath, write } from './saved-files'
import { simulatedPhone } from './simulated-phone'

export { clear as clearSavedFiles, savedPath } from './saved-files'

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

/** The same as far as this phone can: else the file stays until the app ends, and the user is asked before that. */
export async function keepFile(tempFilePath: string): Promise<string> {
  try {
    return await saveFile(tempFilePath)
  } catch {
    setUnsaved(tempFilePath, true)
    return tempFilePath
  }
}

/** The backend has the file: nothing would be lost with this copy. */
export const noteSent = (path: string): void => setUnsaved(path, false)

/** Whether a chosen file is still there: one that could not be saved went with the run of the app that chose it. */
export const isThere = async (path: string): Promise<boolean> =>
  !path.startsWith('blob:') ||
  readFile(path).then(
    () => true,
    () => false,
  )

/** False once the phone has cleared the file away, or the app has ended that had it in memory. */
export const isStillThere = (path: string): Promise<boolean> =>
  fetch(path).then(
    ({ ok }) => ok,
    () => false,
  )

/** Whether a path leads to a file on this phone, which nobody else can open. */
export const isOnPhone = (path: string): boolean => path.startsWith(savedPath) || /^(blob:|https?:\/\/tmp\/)/.test(path)

/** Forgets a file that is no longer needed, temporary or saved. */
export function releaseFile(path: string): void {
  setUnsaved(path, false)
  chosen.delete(path)
  if (path.startsWith('blob:')) URL.revokeObjectURL(path)
  else if (path.startsWith(savedPath)) void remove(path)
}

/** The files on this phone that a draft names. */
export const filesIn = (draft: unknown): string[] =>
  JSON.stringify(draft ?? null).match(new RegExp(`(blob:|${savedPath})[^"\\\\]+`, 'g')) ?? []

/** Where a page lies that ships beside the app. */
export const packagedPage = (name: string): string => `/static/${name}.html`
