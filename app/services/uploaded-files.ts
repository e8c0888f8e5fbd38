import { reactive } from 'vue'
import { isLocalFile, findCurrentFilePath } from '../shell/files'
import { showToast } from '../shell/overlays'
import { storage } from '../shell/storage'
import { uploadFile } from './upload'

/**
 * Milliseconds for which an uploaded file can be used. The backend may delete a file after a day if no record refers to
 * it. The four hours less give the user time to complete a form.
 */
const MAX_AGE = 20 * 3_600_000
const STORAGE_KEY = 'sent_files'

/**
 * Local path of each uploaded file → its URL at the backend. Drafts contain only local paths, which are replaced by
 * URLs when the record is saved. So an old draft never refers to a deleted upload, and a file is not uploaded again
 * when the app is restarted.
 */
const uploads = reactive(new Map(storage.get<[path: string, file: { url: string; at: number }][]>(STORAGE_KEY)))

/**
 * Returns the URL of an uploaded file, or "" if it must be uploaded (again). If `path` is already a URL, returns it
 * unchanged.
 */
export function getUploadedUrl(path: string): string {
  if (!isLocalFile(path)) return path
  const { url = '', at = 0 } = uploads.get(path) ?? {}
  return Math.abs(Date.now() - at) < MAX_AGE ? url : ''
}

function saveUploadedUrl(path: string, url: string, uploadedAt = Date.now()): string {
  uploads.set(path, { url, at: uploadedAt })
  for (const old of uploads.keys()) if (!getUploadedUrl(old)) uploads.delete(old)
  storage.trySet(STORAGE_KEY, [...uploads])
  return url
}

const runningUploads = new Map<string, Promise<string>>()

/** Returns the URL of a file, and uploads it first if necessary. */
export function uploadFileOnce(path: string, directory?: string): Promise<string> {
  const knownUrl = getUploadedUrl(path)
  if (knownUrl) return Promise.resolve(knownUrl)
  const upload =
    runningUploads.get(path) ??
    uploadFile({ filePath: path, directory })
      .then((url) => saveUploadedUrl(path, url))
      .finally(() => runningUploads.delete(path))
  runningUploads.set(path, upload)
  return upload
}

/** Returns the current path of a file. If it is no longer on the phone, returns the URL of its upload, or "". */
async function findCurrentPathOrUrl(oldPath: string): Promise<string> {
  const currentPath = await findCurrentFilePath(oldPath)
  const upload = uploads.get(oldPath)
  if (currentPath !== oldPath && currentPath && upload) saveUploadedUrl(currentPath, upload.url, upload.at)
  return currentPath || getUploadedUrl(oldPath)
}

/**
 * Finds the files of a restored draft, which may have moved. The returned function converts an old path
 * into the current path or URL, or into "" if the file is lost. A toast says how many files are lost.
 */
export async function findCurrentPaths(oldPaths: string[]): Promise<(oldPath: string) => string> {
  const found = new Map(
    await Promise.all(oldPaths.map(async (path) => [path, await findCurrentPathOrUrl(path)] as const)),
  )
  const lostCount = [...found].filter(([path, current]) => path && !current).length
  if (lostCount) showToast({ title: `有${lostCount}个文件没能留在手机上，请重新选择`, duration: 3000 })
  return (oldPath) => found.get(oldPath) ?? oldPath
}
