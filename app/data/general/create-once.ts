import { isOutcomeUnknown, messageOf, succeeded, type ApiResponse, type PageResult } from '../../services/reply'
import { storage } from '../../shell/storage'

interface Creation<Listed extends { id: Id }, Id> {
  /** Tells kinds of records apart. */
  kind: string
  /** All that the new record is told. */
  record: object
  create: () => Promise<ApiResponse<Id>>
  /** Where the record is to be found once it has been created, and how it is known. */
  list: () => Promise<ApiResponse<Listed[] | PageResult<Listed>>>
  isSame: (one: Listed) => boolean
  /** For what is filled later: one in use is another that happens to be alike. */
  isUnused?: (one: Listed) => Promise<boolean>
}

/** Of those without an answer, and of ids: whoever asks for more has no connection at all. */
const MOST = 20

/**
 * Creates a record and answers its id. Asked for the same record once more after an answer was lost, it looks whether
 * the first one is there; the phone remembers that past a restart. One whose id it has answered before is another.
 */
export async function createOnce<Listed extends { id: Id }, Id extends number | string = Listed['id']>(
  { kind, record, create, list, isSame, isUnused = async () => true }: Creation<Listed, Id>,
): Promise<ApiResponse<Id>> {
  const key = `unanswered_${kind}`
  const told = JSON.stringify(record)
  // An earlier version kept a single one, which was no list.
  const unanswered = () => [storage.get<string | string[]>(key) ?? []].flat()
  const forget = () => {
    const others = unanswered().filter((one) => one !== told)
    if (others.length) storage.trySet(key, others)
    else storage.remove(key)
  }

  const answered = () => storage.get<string[]>(`answered_${kind}`) ?? []
  const note = (id: unknown) => storage.trySet(`answered_${kind}`, [...answered(), String(id)].slice(-MOST))

  async function findMade() {
    const reply = await list()
    if (!succeeded(reply)) throw new Error(messageOf(reply, ''))
    const all = Array.isArray(reply.data) ? reply.data : reply.data?.list
    const others = answered()
    for (const one of all?.filter(isSame) ?? [])
      if (!others.includes(String(one.id)) && (await isUnused(one))) return one
    return undefined
  }
  const made = unanswered().includes(told) ? await findMade() : undefined
  if (made) {
    forget()
    note(made.id)
    return { code: 0, data: made.id }
  }

  storage.trySet(key, [...unanswered().filter((one) => one !== told), told].slice(-MOST))
  const reply = await create().catch((failure) => {
    if (!isOutcomeUnknown(failure)) forget()
    throw failure
  })
  forget()
  if (succeeded(reply)) note(reply.data)
  return reply
}
