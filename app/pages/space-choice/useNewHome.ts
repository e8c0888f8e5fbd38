import { ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useRecord } from '../../composables/useRecord'
import { createSpace as createRecord, listSpaceTemplates } from '../../data/spaces/new-space'
import { isInvited, listSpaces, movePetToSpace } from '../../data/spaces/space'
import { hasSucceeded } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'

/** A success stands this long before it goes on. */
const TOAST_DURATION_MS = 1500

/** Finds a pet its space: one of the user's own that suit it, or a new one. */
export function useSpaceForPet() {
  const page = usePage()!
  const { petId, categoryId } = page.query
  const chosenSpaceId = ref<number | null>(null)
  /** The dialog for a new space's name is open. */
  const isNaming = ref(false)

  const spaces = useRecord(
    async () => {
      const reply = await listSpaces({ pageNo: 1, pageSize: 100, catatoryId: Number(categoryId) })
      // A pet cannot move in with somebody else.
      return { ...reply, data: reply.data && (reply.data.list ?? []).filter((space) => !isInvited(space)) }
    },
    { cache: createResponseCache(`spaces_for_${categoryId}`) },
  )

  /** One deed at a time, also through the moments in which the user reads what came of it. */
  const { run: runAlone } = oneAtATime((deed: () => Promise<void>) => deed())

  async function bindPet() {
    const texts = { loading: '绑定中...', failed: '绑定失败', refused: '绑定操作失败' }
    if (!(await sendOrShowError(() => movePetToSpace(chosenSpaceId.value!, petId), texts))) return
    showToast({ title: '绑定成功', icon: 'success', duration: TOAST_DURATION_MS })
    await closePage(page, TOAST_DURATION_MS)
  }

  /** A template saves work, but a space can do without. */
  const findFirstTemplateId = () =>
    listSpaceTemplates(categoryId).then(
      (reply) => (hasSucceeded(reply) && reply.data?.[0]?.id) || null,
      () => null,
    )

  async function createRecordWithTemplate(name: string) {
    const spaceTemplateId = await findFirstTemplateId()
    const reply = await createRecord({ name, catatoryId: Number(categoryId), spaceTemplateId })
    if (hasSucceeded(reply)) chosenSpaceId.value = reply.data!
    return reply
  }

  async function createAndBind(name: string) {
    if (!(await sendOrShowError(() => createRecordWithTemplate(name), { loading: '创建中...', failed: '创建失败' })))
      return
    isNaming.value = false
    showToast({ title: '创建成功，正在绑定...', icon: 'success', duration: TOAST_DURATION_MS })
    await new Promise((read) => setTimeout(read, TOAST_DURATION_MS))
    await bindPet()
    // If the pet could not move in, the new space stands there to be chosen.
    if (!page.isClosed) void spaces.refresh()
  }

  return {
    spaces,
    chosenSpaceId,
    isNaming,
    createSpace: (name: string) => runAlone(() => createAndBind(name)),
    confirmBind: () => (chosenSpaceId.value ? runAlone(bindPet) : showToast({ title: '请选择一个空间' })),
  }
}
