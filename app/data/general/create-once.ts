import {
  isOutcomeUnknown,
  getErrorMessage,
  hasSucceeded,
  type ApiResponse,
  type PageResult,
} from '../../services/reply'
import { buildDraftKey } from '../../services/session'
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

/** Of each kind: whoever asks for more without an answer has no connection at all. */
const MOST = 20

/** Texts that this phone keeps for its user, past a restart. */
function remembered(name: string) {
  const key = buildDraftKey(name)
  // An earlier version kept them for all users together, and before that a single one.
  const all = () => [storage.get<string | string[]>(key) ?? storage.get<string | string[]>(name) ?? []].flat()
  const others = (text: string) => all().filter((one) => one !== text)
  return {
    has: (text: string) => all().includes(text),
    add: (text: string) => storage.trySet(key, [...others(text), text].slice(-MOST)),
    remove: (text: string) => storage.trySet(key, others(text)),
  }
}

/**
 * Creates a record and answers its id. Asked for the same record once more after an answer was lost, it looks whether
 * the first one is there.
 */
export async function createOnce<Listed extends { id: Id }, Id extends number | string = Listed['id']>({
  kind,
  record,
  create,
  list,
  isSame,
  isUnused = async () => true,
}: Creation<Listed, Id>): Promise<ApiResponse<Id>> {
  const told = JSON.stringify(record)
  const unanswered = remembered(`unanswered_${kind}`)
  /** Ids of records that are others, however alike. */
  const answered = remembered(`answered_${kind}`)

  async function findMade(): Promise<ApiResponse<Id> | undefined> {
    const reply = await list()
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, ''))
    const all = Array.isArray(reply.data) ? reply.data : reply.data?.list
    for (const one of all?.filter(isSame) ?? [])
      if (!answered.has(String(one.id)) && (await isUnused(one))) return { code: 0, data: one.id }
    return undefined
  }

  let reply = unanswered.has(told) ? await findMade() : undefined
  unanswered.add(told)
  reply ??= await create().catch((failure) => {
    if (!isOutcomeUnknown(failure)) unanswered.remove(told)
    throw failure
  })
  unanswered.remove(told)
  if (hasSucceeded(reply)) answered.add(String(reply.data))
  return reply
}
