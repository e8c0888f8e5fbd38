import { ref } from 'vue'
import type { Feedback } from '../../composables/useFeedback'
import { on } from '../../shell/events'
import { onHide, onLoad, onShow, onUnload } from '../../shell/page'
import type { DeviceLink } from './device-link/types'
import type { SpaceState } from './space-state'
import type { SpaceLoading } from './useSpaceLoading'

interface Needs {
  space: SpaceState
  link: DeviceLink
  feedback: Feedback
  loading: SpaceLoading
  closeSheets: () => void
}

/** The first screen gets this long for itself. */
const moduleLoadDelay = 1000

/** When the page loads, and what it stops when nobody sees it. */
export function useSpaceLife({ space, link, feedback, loading, closeSheets }: Needs) {
  const isNetworkConnected = ref(true)
  const showSecondaryModules = ref(false)
  let moduleLoadTimer: ReturnType<typeof setTimeout> | undefined
  let hasShown = false

  onLoad(({ id, spaceId }) => {
    // A pet's page finds its space by the pet.
    if (id) space.petId = id
    else if (spaceId) loading.openSpace(spaceId)
    else return
    void loading.load()
  })

  onShow(() => {
    isNetworkConnected.value = true
    link.resume()
    if (hasShown) void loading.load()
    hasShown = true
    startStepLoading()
  })

  /** Cards that stand already stay where they are: nothing may move under the finger of who returns. */
  function startStepLoading(): void {
    clearTimeout(moduleLoadTimer)
    moduleLoadTimer = setTimeout(() => (showSecondaryModules.value = true), moduleLoadDelay)
  }

  function handleNetworkStatus({ connected }: { connected: boolean }): void {
    const isBack = connected && !isNetworkConnected.value
    isNetworkConnected.value = connected
    if (isBack) void loading.load()
  }

  /** Somebody changed what lives in a space. Every open page hears it. */
  async function handleReloadRequest(request?: { spaceId?: string | number }): Promise<void> {
    if (!request?.spaceId || String(request.spaceId) !== String(space.spaceInfo.id)) return
    closeSheets()
    feedback.show({ type: 'loading', centered: true })
    const isDone = (await loading.load()) && (await link.reloadAllComponentDevices())
    feedback.show({ message: isDone ? '刷新成功' : '刷新失败', type: isDone ? 'success' : 'error', centered: true })
  }
  const stopListening = on('reloadPetDetail', handleReloadRequest)

  onHide(link.suspend)
  onUnload(() => {
    clearTimeout(moduleLoadTimer)
    stopListening()
    link.close()
  })

  return { isNetworkConnected, showSecondaryModules, handleNetworkStatus }
}
