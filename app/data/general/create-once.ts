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
  /** Loads the existing records among which the new one may be. Called if the reply to an earlier request was lost. */
  loadExistingRecords: () => Promise<ApiResponse<Listed[] | PageResult<Listed>>>
  /** Whether an existing record has the same data as the new one. */
  isDuplicate: (existingRecord: Listed) => boolean
  /**
   * Whether an existing record is still empty. Only needed for records that users fill after creating them, such as
   * albums. An album that already contains photos can't be the new album, even if it has the same title.
   */
  isRecordEmpty?: (existingRecord: Listed) => Promise<boolean>
}

/** A stored list contains at most this many texts. A new text then replaces the oldest one. */
const MAX_STORED_TEXTS = 20

/** Creates a list of texts that is stored on the phone for the current user. */
function createListInStorage(listName: string) {
  const key = buildDraftKey(listName)
  // Earlier versions stored one list for all users, and before that only a single text.
  const readListFromStorage = () =>
    [storage.get<string | string[]>(key) ?? storage.get<string | string[]>(listName) ?? []].flat()
  const readListWithout = (text: string) => readListFromStorage().filter((storedText) => storedText !== text)
  return {
    isTextStored: (text: string) => readListFromStorage().includes(text),
    storeText: (text: string) => storage.trySet(key, [...readListWithout(text), text].slice(-MAX_STORED_TEXTS)),
    removeStoredText: (text: string) => storage.trySet(key, readListWithout(text)),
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
  loadExistingRecords,
  isDuplicate,
  isRecordEmpty = async () => true,
}: CreateOptions<Listed, Id>): Promise<ApiResponse<Id>> {
  const recordText = JSON.stringify(record)
  const unansweredRecords = createListInStorage(`unanswered_${kind}`)
  /**
   * Ids of the records whose creation the backend has confirmed. They belong to earlier requests. So none of them is
   * the new record, even if it has the same data.
   */
  const createdIds = createListInStorage(`answered_${kind}`)

  async function findCreatedRecord(): Promise<ApiResponse<Id> | undefined> {
    const reply = await loadExistingRecords()
    if (!hasSucceeded(reply)) throw new Error(getErrorMessage(reply, ''))
    const existingRecords = Array.isArray(reply.data) ? reply.data : reply.data?.list
    for (const existingRecord of existingRecords?.filter(isDuplicate) ?? [])
      if (!createdIds.isTextStored(String(existingRecord.id)) && (await isRecordEmpty(existingRecord)))
        return { code: 0, data: existingRecord.id }
    return undefined
  }

  let reply = unansweredRecords.isTextStored(recordText) ? await findCreatedRecord() : undefined
  unansweredRecords.storeText(recordText)
  reply ??= await sendCreateRequest().catch((error) => {
    if (!isOutcomeUnknown(error)) unansweredRecords.removeStoredText(recordText)
    throw error
  })
  unansweredRecords.removeStoredText(recordText)
  if (hasSucceeded(reply)) createdIds.storeText(String(reply.data))
  return reply
}
