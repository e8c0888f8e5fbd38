import { ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { addPost, type NewPost } from '../../data/community/post'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast, useAskUser } from '../../shell/overlays'
import { onBackPress, usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import { usePostSettings, type SavedSettings } from './settings/usePostSettings'
import { openPublishedPost } from './open-published-post'
import { useDraft } from './useDraft'

interface PostEditorOptions<Text extends object> {
  type: NewPost['type']
  /** Storage key of the draft. */
  draftKey: string
  hasContent: () => boolean
  /** Returns the text, its pictures and everything else that the draft contains. */
  getContent: () => Text
  /** Returns a value that changes whenever the content changes. Only needed if `getContent` is slow. */
  getContentVersion?: () => unknown
  restoreContent: (draft: Partial<Text>) => unknown
  /** Uploads the pictures that are not uploaded yet, and returns the content of the post. */
  uploadPicturesAndGetPost: () => Promise<Pick<NewPost, 'title' | 'content' | 'media'>>
}

/**
 * Contains what the editors for ideas and articles have in common: settings, draft, publishing, and the question when
 * the user leaves. `EditorPage` shows the editor.
 */
export function usePostEditor<Text extends object>(options: PostEditorOptions<Text>) {
  const {
    type,
    draftKey,
    hasContent,
    getContent,
    getContentVersion = getContent,
    restoreContent,
    uploadPicturesAndGetPost,
  } = options
  const page = usePage()!
  const askUser = useAskUser()
  const settings = usePostSettings(type)

  const getContentAndSettings = () => ({ ...getContent(), ...settings.values })
  /** Returns a text that changes whenever the content or the settings change. */
  const getDraftVersion = () => JSON.stringify([getContentVersion(), settings.values])
  function restoreContentAndSettings(savedDraft: Partial<Text & SavedSettings>) {
    settings.restoreSettings(savedDraft)
    showToast({ title: '草稿已恢复' })
    return restoreContent(savedDraft)
  }
  const draft = useDraft<Text & SavedSettings>({
    key: draftKey,
    hasContent,
    getContent: getContentAndSettings,
    getContentVersion: getDraftVersion,
    restoreContent: restoreContentAndSettings,
  })

  const showSaveDraftModal = ref(false)
  /** Stops waiting for the uploads, so that the post isn't published. Null while nothing is being uploaded. */
  let cancelPublishing: (() => void) | null = null

  /**
   * Warns the user that everybody will see the post, and asks whether to publish it. Asks only if the user has chosen
   * who can see the post or comment on it, because the backend doesn't support these settings yet.
   */
  async function askToPublishForEverybody(): Promise<boolean> {
    const { unsupportedChoices } = settings
    return (
      !unsupportedChoices.value.length ||
      (await askUser({
        title: '发布后所有人都能看到',
        content: `“${unsupportedChoices.value.join('”和“')}”目前还不能生效：任何人都能看到和评论。`,
        confirmText: '公开发布',
        cancelText: '先不发布',
        theme: 'warning',
      }))
    )
  }

  let publishedId: number | undefined
  async function sendPost() {
    const cancellation = new Promise<never>(
      (_, reject) => (cancelPublishing = () => reject(new Error('已停止发布，内容都还在'))),
    )
    const post = await Promise.race([uploadPicturesAndGetPost(), cancellation]).finally(() => (cancelPublishing = null))
    const reply = await addPost({ ...post, type, categoryPath: settings.values.selectedCategory })
    publishedId = reply.data
    return reply
  }

  const { run: sendOnce, isRunning: isPublishing } = oneAtATime(
    async () =>
      (await askToPublishForEverybody()) && sendOrShowError(sendPost, { loading: '发布中...', failed: '发布失败' }),
  )
  async function publish(): Promise<void> {
    if (draft.isFinished()) return
    if (!settings.values.selectedCategory) {
      showToast({ title: '请先选择分类', duration: 2000 })
      return settings.showCategorySelector()
    }
    if (!(await sendOnce())) return
    showSaveDraftModal.value = false
    draft.finishEditing('published')
    void openPublishedPost(page, { id: publishedId, type })
  }

  /**
   * Handles "back": cancels the publishing, or asks whether to save the draft. Returns false if the user can leave
   * without losing anything.
   */
  function preventLeavingWithUnsavedText(): boolean {
    if (isPublishing.value) cancelPublishing?.()
    else if (draft.isFinished() || !hasContent()) return false
    else showSaveDraftModal.value = true
    return true
  }
  onBackPress(preventLeavingWithUnsavedText)
  function goBack(): void {
    if (!draft.isFinished() && hasContent()) showSaveDraftModal.value = true
    else void closePage(page)
  }

  /** Saves the draft. If there is not enough storage space, shows a toast and returns false. */
  function saveDraft(): boolean {
    const isSaved = draft.saveDraftManually()
    if (!isSaved) showToast({ title: '手机空间不足，草稿没有保存' })
    return isSaved
  }
  function saveDraftAndExit(): void {
    showSaveDraftModal.value = false
    if (!saveDraft()) return
    draft.finishEditing('saved')
    showToast({ title: '已保存草稿' })
    void closePage(page, 500)
  }
  function exitWithoutSave(): void {
    showSaveDraftModal.value = false
    draft.finishEditing('discarded')
    void closePage(page)
  }
  const continueEdit = () => void (showSaveDraftModal.value = false)

  return { settings, publish, goBack, saveDraft, showSaveDraftModal, saveDraftAndExit, exitWithoutSave, continueEdit }
}
export type PostEditor = ReturnType<typeof usePostEditor>
