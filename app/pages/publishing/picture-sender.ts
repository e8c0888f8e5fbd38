import { uploadFile } from '../../services/upload'

/**
 * Sends each picture once: whoever asks again gets the address of the first time, or waits for it. `sent` has the
 * addresses by the pictures' paths on the phone; as part of a draft it outlives the page.
 */
export function createPictureSender(directory: string, sent: Record<string, string> = {}) {
  const underWay = new Map<string, Promise<string>>()

  return (path: string): Promise<string> => {
    if (sent[path]) return Promise.resolve(sent[path])
    const before = underWay.get(path)
    if (before) return before
    const sending = uploadFile({ filePath: path, directory })
      .then((url) => (sent[path] = url))
      .finally(() => underWay.delete(path))
    underWay.set(path, sending)
    return sending
  }
}
