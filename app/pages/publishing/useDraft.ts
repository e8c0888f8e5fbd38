import { watch } from 'vue'
import { isSameId, type Id } from '../../data/community/person'
import { findLocalFilePaths, removeLocalFile } from '../../shell/files'
import { useAskUser } from '../../shell/overlays'
import { onHide, onUnload, usePage } from '../../shell/page'
import { closePage, interceptBack } from '../../shell/page-stack'
import { storage } from '../../shell/storage'

/** Drafts that are older than this are deleted without asking. */
const MAX_AGE_MS = 604_800_000
/** Milliseconds between the last change and saving the draft. */
const SAVE_DELAY_MS = 400

/** Fields that each draft has besides its content. Drafts from earlier versions of the app have no `userId`. */
interface DraftInfo {
  userId?: Id
  timestamp?: number
}

/**
 * Returns the user's draft. A storage key has room for one draft only. If it contains the draft of another user, that
 * draft is moved to a key of its own, until its owner uses this phone again.
 */
function loadOwnDraft<Draft extends DraftInfo>(key: string, userId: Id): Draft | undefined {
  const buildDraftKeyOfOwner = (ownerId: Id) => `${key}_${ownerId}`
  const storedDraft = storage.get<Draft>(key)
  if (storedDraft) {
    if (!storedDraft.userId || isSameId(storedDraft.userId, userId)) return storedDraft
    storage.set(buildDraftKeyOfOwner(storedDraft.userId), storedDraft)
    storage.remove(key)
  }
  const ownDraft = storage.get<Draft>(buildDraftKeyOfOwner(userId))
  if (ownDraft) storage.set(key, ownDraft)
  storage.remove(buildDraftKeyOfOwner(userId))
  return ownDraft
}

interface DraftOptions<Content extends object> {
  key: string
  hasContent: () => boolean
  /** Returns everything that the draft contains. */
  getContent: () => Content
  /** Returns a value that changes whenever the content changes. */
  getContentVersion: () => unknown
  restoreContent: (draft: Partial<Content>) => unknown
}

/**
 * Saves a draft of what the user is writing, after each pause in typing and whenever the user leaves the app. The next
 * time the page is opened, it offers to restore the draft. Call `finishEditing` when the user has published, saved or
 * discarded the text.
 */
export function useDraft<Content extends object>(options: DraftOptions<Content>) {
  const { key, hasContent, getContent, getContentVersion, restoreContent } = options
  const page = usePage()!
  const askUser = useAskUser()
  const userId = storage.get<Id>('user_id') ?? ''
  type Draft = Partial<Content> & DraftInfo

  /**
   * The draft from before the page was opened, or the last one that the user has saved themselves. Discarding the text
   * brings it back.
   */
  let savedDraft: Draft | undefined
  let saveTimer: ReturnType<typeof setTimeout> | undefined
  let isFinished = false
  const localFiles = new Set<string>()

  /** Stores what the user has written so far. Returns false if there is not enough storage space. */
  function storeCurrentDraft(): boolean {
    const draft = { ...getContent(), userId, timestamp: Date.now() }
    findLocalFilePaths(draft).forEach((path) => localFiles.add(path))
    return storage.trySet(key, draft)
  }
  function revertToSavedDraft(): void {
    if (savedDraft) storage.trySet(key, savedDraft)
    else storage.remove(key)
  }

  function savePendingChanges(): void {
    if (saveTimer === undefined || isFinished) return
    clearTimeout(saveTimer)
    saveTimer = undefined
    if (hasContent()) storeCurrentDraft()
    else revertToSavedDraft()
  }
  function scheduleSave(): void {
    clearTimeout(saveTimer)
    saveTimer = setTimeout(savePendingChanges, SAVE_DELAY_MS)
  }
  watch(getContentVersion, scheduleSave, { flush: 'sync' })
  onHide(savePendingChanges)
  onUnload(savePendingChanges)

  async function loadDraft(): Promise<void> {
    savedDraft = loadOwnDraft<Draft>(key, userId)
    if (!savedDraft?.timestamp) return
    findLocalFilePaths(savedDraft).forEach((path) => localFiles.add(path))
    const isOld = Date.now() - savedDraft.timestamp >= MAX_AGE_MS
    if (!isOld) {
      // While the question below is open, "back" closes the page. The draft stays stored, so that the question is asked
      // again the next time. The page closes after a short delay, because "back" must be finished first.
      const removeBackInterceptor = interceptBack(() => {
        removeBackInterceptor()
        void closePage(page, 1)
        return true
      })
      onUnload(removeBackInterceptor)
      const shouldRestore = await askUser({
        title: '发现草稿',
        content: '是否恢复上次未完成的编辑？',
        icon: 'ri:draft-line',
        confirmText: '恢复',
        cancelText: '删除草稿',
        maskClosable: false,
      })
      removeBackInterceptor()
      if (shouldRestore) return void (await restoreContent(savedDraft))
    }
    savedDraft = undefined
    revertToSavedDraft()
    deleteUnusedFiles()
  }
  void loadDraft()

  /** Deletes the saved photos that the stored draft doesn't contain. */
  function deleteUnusedFiles(): void {
    const filesInDraft = findLocalFilePaths(storage.get(key))
    for (const path of localFiles) if (!filesInDraft.includes(path)) removeLocalFile(path)
    localFiles.clear()
  }

  /**
   * Saves the draft because the user has asked for it. If they discard later changes, this version stays. Returns false
   * if there is not enough storage space.
   */
  function saveDraftManually(): boolean {
    const isSaved = storeCurrentDraft()
    if (isSaved) savedDraft = storage.get<Draft>(key)
    return isSaved
  }

  /**
   * Stops saving the draft. If the text was published, deletes the draft. If it was discarded, restores the last draft
   * that the user has saved themselves.
   */
  function finishEditing(outcome: 'saved' | 'discarded' | 'published'): void {
    isFinished = true
    if (outcome === 'published') storage.remove(key)
    if (outcome === 'discarded') revertToSavedDraft()
    deleteUnusedFiles()
  }

  return { saveDraftManually, finishEditing, isFinished: () => isFinished }
}
