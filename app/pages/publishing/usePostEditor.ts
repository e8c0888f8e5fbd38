import { ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { addPost, type NewPost } from '../../data/community/post'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast, useAskUser } from '../../shell/overlays'
import { onBackPress, usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import { usePostSettings, type KeptSettings } from './settings/usePostSettings'
import { showPublished } from './show-published'
import { useDraft } from './useDraft'

interface EditorNeeds<Text extends object> {
  type: NewPost['type']
  /** Under which the phone keeps the draft. */
  draftKey: string
  hasContent: () => boolean
  /** All of the text that a draft keeps. */
  read: () => Text
  /** Differs after every change of that; only needed where `read` takes long. */
  version?: () => unknown
  restore: (draft: Partial<Text>) => unknown
  /** Sends the pictures that the backend still lacks, and answers what is to be published. */
  prepare: () => Promise<Pick<NewPost, 'title' | 'content' | 'media'>>
}

/**
 * What all pages have on which a post is written: its settings, its draft, and the two ways out, to publish it or to
 * leave it. `EditorPage` draws them around the text.
 */
export function usePostEditor<Text extends object>(needs: EditorNeeds<Text>) {
  const { type, draftKey, hasContent, read, version = read, restore, prepare } = needs
  const page = usePage()!
  const askUser = useAskUser()
  const settings = usePostSettings(type)
  const draft = useDraft<Text & KeptSettings>({
    key: draftKey,
    hasContent,
    read: () => ({ ...read(), ...settings.chosen }),
    version: () => JSON.stringify([version(), settings.chosen]),
    restore(kept) {
      settings.restore(kept)
      showToast({ title: '草稿已恢复' })
      return restore(kept)
    },
  })
  const showSaveDraftModal = ref(false)
  /** Ends the wait for the pictures; nothing is published then. */
  let stop: (() => void) | null = null

  /** The backend knows posts for everybody alone: nobody's secret is to come out by a tap. */
  async function mayBePublic(): Promise<boolean> {
    const { broken } = settings
    return (
      !broken.value.length ||
      (await askUser({
        title: '发布后所有人都能看到',
        content: `“${broken.value.join('”和“')}”目前还不能生效：任何人都能看到和评论。`,
        confirmText: '公开发布',
        cancelText: '先不发布',
        theme: 'warning',
      }))
    )
  }

  let id: number | undefined
  async function send() {
    const stopped = new Promise<never>((_, reject) => (stop = () => reject(new Error('已停止发布，内容都还在'))))
    const post = await Promise.race([prepare(), stopped]).finally(() => (stop = null))
    const reply = await addPost({ ...post, type, categoryPath: settings.chosen.selectedCategory })
    id = reply.data
    return reply
  }

  const { run: sendOnce, isRunning: isPublishing } = oneAtATime(
    async () => (await mayBePublic()) && sendOrShowError(send, { loading: '发布中...', failed: '发布失败' }),
  )
  async function publish(): Promise<void> {
    if (draft.isSettled()) return
    if (!settings.chosen.selectedCategory) {
      showToast({ title: '请先选择分类', duration: 2000 })
      return settings.showCategorySelector()
    }
    if (!(await sendOnce())) return
    showSaveDraftModal.value = false
    draft.settle('published')
    void showPublished(page, { id, type })
  }

  onBackPress(() => {
    if (isPublishing.value) stop?.()
    else if (draft.isSettled() || !hasContent()) return false
    else showSaveDraftModal.value = true
    return true
  })
  function goBack(): void {
    if (!draft.isSettled() && hasContent()) showSaveDraftModal.value = true
    else void closePage(page)
  }

  /** False when the phone has no room for it, which the user reads. */
  function saveDraft(): boolean {
    const isKept = draft.save()
    if (!isKept) showToast({ title: '手机空间不足，草稿没有保存' })
    return isKept
  }
  function saveDraftAndExit(): void {
    showSaveDraftModal.value = false
    if (!saveDraft()) return
    draft.settle('saved')
    showToast({ title: '已保存草稿' })
    void closePage(page, 500)
  }
  function exitWithoutSave(): void {
    showSaveDraftModal.value = false
    draft.settle('discarded')
    void closePage(page)
  }
  const continueEdit = () => void (showSaveDraftModal.value = false)

  return { settings, publish, goBack, saveDraft, showSaveDraftModal, saveDraftAndExit, exitWithoutSave, continueEdit }
}
export type PostEditor = ReturnType<typeof usePostEditor>
