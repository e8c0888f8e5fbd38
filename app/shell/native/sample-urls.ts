import { serviceHost } from '../../settings'

/**
 * Folders on the backend's server with sample pictures and videos. The sample data has only their paths. Browsers load
 * the app from the same server, so the paths work there. The packaged app is loaded from the phone, so it adds the
 * server's address to the paths that it receives, and removes it from those that it sends.
 */
const FOLDERS = ['/static/sample/', '/sample-clips/']
/** Matches a path at the beginning of a text, in a list with commas or after a quotation mark. */
const SAMPLE_PATH = new RegExp(`(^|["'(,])(${FOLDERS.join('|')})`, 'g')

/** Adds the server's address to the sample paths in a text, or in all texts of a record. Changes the record itself. */
export function toAbsoluteSampleUrls<Value>(value: Value): Value {
  if (typeof value === 'string') return value.replace(SAMPLE_PATH, `$1${serviceHost}$2`) as Value
  if (value && typeof value === 'object') {
    const record = value as Record<string, unknown>
    for (const key of Object.keys(record)) record[key] = toAbsoluteSampleUrls(record[key])
  }
  return value
}

/** Removes the server's address from the sample pictures and videos in a text. */
export const toRelativeSampleUrls = (text: string): string =>
  FOLDERS.reduce((result, folder) => result.replaceAll(serviceHost + folder, folder), text)
