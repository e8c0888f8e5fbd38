import {
  isOutcomeUnknown,
  getErrorMessage,
  hasSucceeded,
  type ApiResponse,
  type PageResult,
} from '../../services/reply'
import { buildDraftKey } from '../../services/session'
import { storage } from '../../shell/storage'

interface CreateOptions<Listed extends { id: Id }, Id> {
  /** Type of the record. It is part of the storage keys. */
  kind: string
  /** The data of the new record. */
  record: object
  sendCreateRequest: () => Promise<ApiResponse<Id>>
  /** Lists existing records, to check whether the record has already been created. */
  listExistingRecords: () => Promise<ApiResponse<Listed[] | PageResult<Listed>>>
  /** Whether an existing record has the data of the new one. */
  matchesNewRecord: (listedRecord: Listed) => boolean
  /**
   * Whether a record is still empty. Needed for records that users fill later, such as albums. If the record isn't
   * empty, it is an older one with the same data.
   */
  isRecordStillEmpty?: (listedRecord: Listed) => Promise<boolean>
}

/** Maximum number of stored texts for one type of record. */
const MAX_STORED_TEXTS = 20

/** Creates a list of texts that is stored on the phone for the current user. */
function createStoredTextList(name: string) {
  const key = buildDraftKey(name)
  // Earlier versions stored one list for all users, and before that only a single text.
  const getTexts = () => [storage.get<string | string[]>(key) ?? storage.get<string | string[]>(name) ?? []].flat()
  const getOtherTexts = (text: string) => getTexts().filter((one) => one !== text)
  return {
    has: (text: string) => getTexts().includes(text),
    add: (text: string) => storage.trySet(key, [...getOtherTexts(text), text].slice(-MAX_STORED_TEXTS)),
    remove: (text: string) => storage.trySet(key, getOtherTexts(text)),
  }
}

/**
 * Creates a record and returns its id. If the reply to an earlier request with the same data was lost, first checks
 * whether that request has already created the record.
 */
export async function createRecordOnce<Listed extends { id: Id }, Id extends number | string = Listed['id']>({
  kind,
  record,
  sendCreateRequest,
  listExistingRecords,
  matchesNewRecord,
  isRecordStillEmpty: isRecordStillEmpty = async () => true,
}: CreateOptions<Listed, Id>): Promise<ApiResponse<Id>> {
  const recordText = JSON.stringify(record)
  const unansweredRecords = createStoredTextList(`unanswered_${kind}`)
  /**
   * Ids of records that the backend has confirmed. They can have the same data as the new record, but are other
   * records.
   */
  const createdIds = createStoredTextList(`answered_${kind}`)

  async function findCreatedRecord(): Promise<ApiResponse<Id> | undefined> {
    const reply = await listExistingRecords()
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, ''))
    const all = Array.isArray(reply.data) ? reply.data : reply.data?.list
    for (const one of all?.filter(matchesNewRecord) ?? [])
      if (!createdIds.has(String(one.id)) && (await isRecordStillEmpty(one))) return { code: 0, data: one.id }
    return undefined
  }

  let reply = unansweredRecords.has(recordText) ? await findCreatedRecord() : undefined
  unansweredRecords.add(recordText)
  reply ??= await sendCreateRequest().catch((error) => {
    if (!isOutcomeUnknown(error)) unansweredRecords.remove(recordText)
    throw error
  })
  unansweredRecords.remove(recordText)
  if (hasSucceeded(reply)) createdIds.add(String(reply.data))
  return reply
}
