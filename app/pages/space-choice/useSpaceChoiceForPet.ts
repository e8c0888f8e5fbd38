import { ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useRecord } from '../../composables/useRecord'
import { createSpace as createRecord, listSpaceTemplates } from '../../data/spaces/new-space'
import { isSharedByOtherUser, listSpaces, movePetToSpace } from '../../data/spaces/space'
import { hasSucceeded } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'

/** Time for the user to read a success message before the next step. */
const TOAST_DURATION_MS = 1500

/** Lets the user select a space for a pet: one of their spaces for its category, or a new one. */
export function useSpaceChoiceForPet() {
  const page = usePage()!
  const { petId, categoryId } = page.query
  const chosenSpaceId = ref<number | null>(null)
  /** Whether the dialog for the name of a new space is open. */
  const isNaming = ref(false)

  const spaces = useRecord(
    async () => {
      const reply = await listSpaces({ pageNo: 1, pageSize: 100, catatoryId: Number(categoryId) })
      // A pet can't be added to a space of another user.
      return { ...reply, data: reply.data && (reply.data.list ?? []).filter((space) => !isSharedByOtherUser(space)) }
    },
    { cache: createResponseCache(`spaces_for_${categoryId}`) },
  )

  /**
   * Runs an operation, or ignores it while another one is running. An operation includes the time in which the user
   * reads its success message.
   */
  const { run: runAlone } = oneAtATime((operation: () => Promise<void>) => operation())

  async function bindPetToChosenSpace() {
    const texts = { loading: '绑定中...', failed: '绑定失败', refused: '绑定操作失败' }
    if (!(await sendOrShowError(() => movePetToSpace(chosenSpaceId.value!, petId), texts))) return
    showToast({ title: '绑定成功', icon: 'success', duration: TOAST_DURATION_MS })
    await closePage(page, TOAST_DURATION_MS)
  }

  /** Returns the id of the first template for the category, or null. A space can be created without a template. */
  const findFirstSpaceTemplateId = () =>
    listSpaceTemplates(categoryId).then(
      (reply) => (hasSucceeded(reply) && reply.data?.[0]?.id) || null,
      () => null,
    )

  async function createSpaceFromTemplate(name: string) {
    const spaceTemplateId = await findFirstSpaceTemplateId()
    const reply = await createRecord({ name, catatoryId: Number(categoryId), spaceTemplateId })
    if (hasSucceeded(reply)) chosenSpaceId.value = reply.data!
    return reply
  }

  async function createSpaceAndBindPet(name: string) {
    if (!(await sendOrShowError(() => createSpaceFromTemplate(name), { loading: '创建中...', failed: '创建失败' })))
      return
    isNaming.value = false
    showToast({ title: '创建成功，正在绑定...', icon: 'success', duration: TOAST_DURATION_MS })
    await new Promise((resolve) => setTimeout(resolve, TOAST_DURATION_MS))
    await bindPetToChosenSpace()
    // If the pet could not be added, the user can select the new space in the list and try again.
    if (!page.isClosed) void spaces.refresh()
  }

  const bindPetIfSpaceIsChosen = () =>
    chosenSpaceId.value ? runAlone(bindPetToChosenSpace) : showToast({ title: '请选择一个空间' })

  return {
    spaces,
    chosenSpaceId,
    isNaming,
    createSpace: (name: string) => runAlone(() => createSpaceAndBindPet(name)),
    confirmBind: bindPetIfSpaceIsChosen,
  }
}
