import { serviceHost } from '../../settings'

/**
 * The sample records name their pictures and films by a path on the backend's host, where a browser has its pages from.
 * A package has its pages from the phone: it reads whole addresses, and sends the paths back.
 */
const FOLDERS = ['/static/sample/', '/sample-clips/']
/** Alone, in a list or in a quoted text. */
const PATH = new RegExp(`(^|["'(,])(${FOLDERS.join('|')})`, 'g')

/** Takes text, or a record with its parts; changes the record itself. */
export function fromBackend<Value>(value: Value): Value {
  if (typeof value === 'string') return value.replace(PATH, `$1${serviceHost}$2`) as Value
  if (value && typeof value === 'object') {
    const record = value as Record<string, unknown>
    for (const key of Object.keys(record)) record[key] = fromBackend(record[key])
  }
  return value
}

export const toBackend = (text: string): string =>
  FOLDERS.reduce((result, folder) => result.replaceAll(serviceHost + folder, folder), text)
