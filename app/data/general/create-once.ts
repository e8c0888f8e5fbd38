import { isOutcomeUnknown, messageOf, succeeded, type ApiResponse, type PageResult } from '../../services/reply'
import { storage } from '../../shell/storage'

interface Creation<Listed extends { id: number }> {
  /** Tells kinds of records apart. */
  kind: string
  /** All that the new record is told. */
  record: object
  create: () => Promise<ApiResponse<number>>
  /** Where the record is to be found once it has been created, and how it is known. */
  list: () => Promise<ApiResponse<Listed[] | PageResult<Listed>>>
  isSame: (one: Listed) => boolean
}

/**
 * Creates a record and answers its id. Asked for the same record once more after an answer was lost, it looks whether
 * the first one is there; the phone remembers that past a restart.
 */
export async function createOnce<Listed extends { id: number }>(
  { kind, record, create, list, isSame }: Creation<Listed>,
): Promise<ApiResponse<number>> {
  const key = `unanswered_${kind}`
  const told = JSON.stringify(record)

  async function findMade() {
    const reply = await list()
    if (!succeeded(reply)) throw new Error(messageOf(reply, ''))
    const all = Array.isArray(reply.data) ? reply.data : reply.data?.list
    return all?.find(isSame)
  }
  const made = storage.get(key) === told ? await findMade() : undefined
  if (made) {
    storage.remove(key)
    return { code: 0, data: made.id }
  }

  storage.trySet(key, told)
  const reply = await create().catch((failure) => {
    if (!isOutcomeUnknown(failure)) storage.remove(key)
    throw failure
  })
  storage.remove(key)
  return reply
}
