import { watch } from 'vue'
import { isSameId, type Id } from '../../data/community/person'
import { findLocalFiles, releaseFile } from '../../shell/files'
import { useAskUser } from '../../shell/overlays'
import { onHide, onUnload, usePage } from '../../shell/page'
import { closePage, interceptBack } from '../../shell/page-stack'
import { storage } from '../../shell/storage'

/** ms; an older draft is gone without a question. */
const MOST_AGE = 604_800_000
/** ms without typing after which the phone keeps what there is. */
const PAUSE = 400

/** What every draft has beside its content. One of an earlier version names no owner. */
interface Stamp {
  userId?: Id
  timestamp?: number
}

/**
 * The user's draft under this key. The key has room for one: whoever else has written on this phone finds theirs again
 * when they come back.
 */
function takeDraft<Draft extends Stamp>(key: string, userId: Id): Draft | undefined {
  const asideFor = (owner: Id) => `${key}_${owner}`
  const there = storage.get<Draft>(key)
  if (there) {
    if (!there.userId || isSameId(there.userId, userId)) return there
    storage.set(asideFor(there.userId), there)
    storage.remove(key)
  }
  const own = storage.get<Draft>(asideFor(userId))
  if (own) storage.set(key, own)
  storage.remove(asideFor(userId))
  return own
}

interface DraftNeeds<Content extends object> {
  key: string
  hasContent: () => boolean
  /** All that outlives the page. */
  read: () => Content
  /** Differs after every change of that. */
  version: () => unknown
  restore: (draft: Partial<Content>) => unknown
}

/**
 * What somebody is writing. The phone keeps it at every pause, and whenever the app is left, until the page has
 * `settled` what becomes of it. The next time it is offered again.
 */
export function useDraft<Content extends object>(needs: DraftNeeds<Content>) {
  const { key, hasContent, read, version, restore } = needs
  const page = usePage()!
  const askUser = useAskUser()
  const userId = storage.get<Id>('user_id') ?? ''
  type Draft = Partial<Content> & Stamp

  /** What was there before this page, or what the user has saved on purpose since. */
  let saved: Draft | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isSettled = false
  const files = new Set<string>()

  /** False when the phone has no room. */
  function write(): boolean {
    const draft = { ...read(), userId, timestamp: Date.now() }
    findLocalFiles(draft).forEach((path) => files.add(path))
    return storage.trySet(key, draft)
  }
  function putBack(): void {
    if (saved) storage.trySet(key, saved)
    else storage.remove(key)
  }

  function keep(): void {
    if (timer === undefined || isSettled) return
    clearTimeout(timer)
    timer = undefined
    if (hasContent()) write()
    else putBack()
  }
  function plan(): void {
    clearTimeout(timer)
    timer = setTimeout(keep, PAUSE)
  }
  watch(version, plan, { flush: 'sync' })
  onHide(keep)
  onUnload(keep)

  async function loadDraft(): Promise<void> {
    saved = takeDraft<Draft>(key, userId)
    if (!saved?.timestamp) return
    findLocalFiles(saved).forEach((path) => files.add(path))
    const isOld = Date.now() - saved.timestamp >= MOST_AGE
    if (!isOld) {
      // "Back" is no answer: the draft waits for the next time. The page goes once that "back" is over.
      const release = interceptBack(() => {
        release()
        void closePage(page, 1)
        return true
      })
      onUnload(release)
      const isWanted = await askUser({
        title: '发现草稿',
        content: '是否恢复上次未完成的编辑？',
        icon: 'ri:draft-line',
        confirmText: '恢复',
        cancelText: '删除草稿',
        maskClosable: false,
      })
      release()
      if (isWanted) return void (await restore(saved))
    }
    saved = undefined
    putBack()
    releaseFiles()
  }
  void loadDraft()

  /** The phone needs no file that no draft names. */
  function releaseFiles(): void {
    const kept = findLocalFiles(storage.get(key))
    for (const path of files) if (!kept.includes(path)) releaseFile(path)
    files.clear()
  }

  /** As the user wants it. Leaving the page with "discard" brings this one back. */
  function save(): boolean {
    const isKept = write()
    if (isKept) saved = storage.get<Draft>(key)
    return isKept
  }

  /** Nothing is kept from here on. Published: the draft goes. Discarded: there is what was there before. */
  function settle(outcome: 'saved' | 'discarded' | 'published'): void {
    isSettled = true
    if (outcome === 'published') storage.remove(key)
    if (outcome === 'discarded') putBack()
    releaseFiles()
  }

  return { save, settle, isSettled: () => isSettled }
}
