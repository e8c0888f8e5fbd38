import { computed, reactive, ref } from 'vue'
import { useRecord } from '../../../composables/useRecord'
import type { Id } from '../../../data/community/person'
import { listPostCategories, type CategoryNode } from '../../../data/community/topic'
import { showToast } from '../../../shell/overlays'
import type { SelectableUser } from './selectable-user'

export const VISIBILITIES = ['公开可见', '不给谁看', '只给谁看', '仅自己可见']
export const COMMENT_PERMISSIONS = ['任何人都可以评论', '我关注的人可以评论', '我的粉丝可以评论', '关闭评论']

/** The settings that a draft contains. */
export interface SavedSettings {
  selectedCategory: Id
  selectedCategoryName: string
  visibility: string
  commentPermission: string
}

/**
 * Holds the settings of a post, such as its category, and the state of the sheets in which the user changes them.
 * `SettingsSheets` shows these sheets.
 */
export function usePostSettings(postType: 1 | 2) {
  const values = reactive<SavedSettings>({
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

  /** Selected settings that have no effect, because the backend doesn't support them. */
  const unsupportedChoices = computed(() =>
    [values.visibility, values.commentPermission].filter(
      (choice) => choice !== VISIBILITIES[0] && choice !== COMMENT_PERMISSIONS[0],
    ),
  )

  const categories = useRecord(async () => {
    const reply = await listPostCategories(postType)
    return { ...reply, data: reply.data?.filter(({ type }) => type === postType) }
  })

  function showCategorySelector(): void {
    showSettings.value = false
    showCategoryModal.value = true
  }
  function selectCategory({ id, name }: CategoryNode): void {
    values.selectedCategory = id
    values.selectedCategoryName = name
    showCategoryModal.value = false
  }

  /**
   * Returns the list of users that belongs to the selected visibility: those who may see the post, or those who may
   * not. Returns undefined if the visibility needs no such list.
   */
  const findUserListForVisibility = () =>
    ({ [VISIBILITIES[1]]: excludedUsers, [VISIBILITIES[2]]: includedUsers })[values.visibility]
  function selectVisibility(visibility: string): void {
    values.visibility = visibility
    showVisibilityModal.value = false
    showUserSelector.value = !!findUserListForVisibility()
    if (!findUserListForVisibility()) excludedUsers.value = includedUsers.value = []
  }
  const confirmUserSelection = (users: SelectableUser[]) => void (findUserListForVisibility()!.value = users)

  function selectCommentPermission(permission: string): void {
    values.commentPermission = permission
    showCommentPermissionModal.value = false
  }
  const addLocation = () => showToast({ title: '位置功能开发中' })

  /** Restores the settings from a draft, which may contain only some of them. */
  function restoreSettings(draft: Partial<SavedSettings>): void {
    for (const name of Object.keys(values) as (keyof SavedSettings)[])
      if (draft[name]) Object.assign(values, { [name]: draft[name] })
  }

  return {
    values,
    excludedUsers,
    includedUsers,
    findUserListForVisibility,
    unsupportedChoices,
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
    restoreSettings,
  }
}
export type PostSettings = ReturnType<typeof usePostSettings>
