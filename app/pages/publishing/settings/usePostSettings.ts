import { computed, reactive, ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import type { Id } from '../../../data/community/person'
import { listCategories, type CategoryNode } from '../../../data/community/topic'
import { showToast } from '../../../shell/overlays'
import type { SelectableUser } from './selectable-user'

export const VISIBILITIES = ['公开可见', '不给谁看', '只给谁看', '仅自己可见']
export const COMMENT_PERMISSIONS = ['任何人都可以评论', '我关注的人可以评论', '我的粉丝可以评论', '关闭评论']

/** What a draft keeps of the settings. */
export interface KeptSettings {
  selectedCategory: Id
  selectedCategoryName: string
  visibility: string
  commentPermission: string
}

/**
 * What is decided about a post beside its text, and which of the sheets for it are open. `SettingsSheets` draws them.
 */
export function usePostSettings(postType: 1 | 2) {
  const chosen = reactive<KeptSettings>({
    selectedCategory: '',
    selectedCategoryName: '',
    visibility: VISIBILITIES[0],
    commentPermission: COMMENT_PERMISSIONS[0],
  })
  const excludedUsers = ref<SelectableUser[]>([])
  const includedUsers = ref<SelectableUser[]>([])

  const showSettings = ref(false)
  const showCategoryModal = ref(false)
  const showVisibilityModal = ref(false)
  const showUserSelector = ref(false)
  const showCommentPermissionModal = ref(false)

  /** Choices that the backend cannot keep. */
  const broken = computed(() =>
    [chosen.visibility, chosen.commentPermission].filter(
      (choice) => choice !== VISIBILITIES[0] && choice !== COMMENT_PERMISSIONS[0],
    ),
  )

  const categories = useRecord(async () => {
    const reply = await listCategories(postType)
    return { ...reply, data: reply.data?.filter(({ type }) => type === postType) }
  })

  function showCategorySelector(): void {
    showSettings.value = false
    showCategoryModal.value = true
  }
  function selectCategory({ id, name }: CategoryNode): void {
    chosen.selectedCategory = id
    chosen.selectedCategoryName = name
    showCategoryModal.value = false
  }

  /** The list of people that belongs to the visibility; none for the other two. */
  const people = () => ({ [VISIBILITIES[1]]: excludedUsers, [VISIBILITIES[2]]: includedUsers })[chosen.visibility]
  function selectVisibility(visibility: string): void {
    chosen.visibility = visibility
    showVisibilityModal.value = false
    showUserSelector.value = !!people()
    if (!people()) excludedUsers.value = includedUsers.value = []
  }
  const confirmUserSelection = (users: SelectableUser[]) => void (people()!.value = users)

  function selectCommentPermission(permission: string): void {
    chosen.commentPermission = permission
    showCommentPermissionModal.value = false
  }
  const addLocation = () => showToast({ title: '位置功能开发中' })

  /** Takes over what a draft has of them. */
  function restore(draft: Partial<KeptSettings>): void {
    for (const name of Object.keys(chosen) as (keyof KeptSettings)[])
      if (draft[name]) Object.assign(chosen, { [name]: draft[name] })
  }

  return {
    chosen,
    excludedUsers,
    includedUsers,
    people,
    broken,
    categories,
    showSettings,
    showCategoryModal,
    showVisibilityModal,
    showUserSelector,
    showCommentPermissionModal,
    showCategorySelector,
    selectCategory,
    selectVisibility,
    confirmUserSelection,
    selectCommentPermission,
    addLocation,
    restore,
  }
}
export type PostSettings = ReturnType<typeof usePostSettings>
