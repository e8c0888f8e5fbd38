import { onScopeDispose, ref, watch } from 'vue'
import { askUnbidden, useWhileShown } from '../../composables/useUpkeep'
import { isOnline } from '../../data/devices/device'
import { on } from '../../services/events'
import { onHide, onLoad, onShow } from '../../shell/page'
import type { DeviceLink } from './device-link/device-link'
import type { SpaceState } from './space-state'
import type { SpaceLoading } from './useSpaceLoading'
import { showToast } from '../../shell/overlays'

interface Needs {
  space: SpaceState
  link: DeviceLink
  loading: SpaceLoading
  closeSheets: () => void
}

/** The first screen gets this long for itself. */
const moduleLoadDelay = 1000

/** ms between two tries to load the page. */
const FIRST_WAIT = 2000
const LONGEST_WAIT = 30_000

/** ms between two looks at what other phones have changed. */
const UNTIL_NEXT_LOOK = 5000

/** When the page loads, and what it stops when nobody sees it. */
export function useSpaceLife({ space, link, loading, closeSheets }: Needs) {
  const isNetworkConnected = ref(true)
  const showSecondaryModules = ref(false)
  let moduleLoadTimer: ReturnType<typeof setTimeout> | undefined

  onLoad(({ id, spaceId }) => {
    // A pet's page finds its space by the pet.
    if (id) space.petId = id
    else if (spaceId) loading.openSpace(spaceId)
  })

  onShow(() => {
    isNetworkConnected.value = true
    comeBack()
    startStepLoading()
  })

  // ---- A return ends with a fresh page, however many tries that takes ----

  /** Counts returns: the tries of one end with the next, or when the page is hidden. */
  let returns = 0
  let retryTimer: ReturnType<typeof setTimeout> | undefined

  function comeBack(): void {
    askUnbidden(link.resume)
    void loadUntilDone(++returns, FIRST_WAIT)
  }

  async function loadUntilDone(number: number, wait: number): Promise<void> {
    clearTimeout(retryTimer)
    const load = () => loading.load({ isRetry: wait > FIRST_WAIT })
    const isDone = (await askUnbidden(load)) || !!space.noSpaceReason
    if (isDone || number !== returns) return
    retryTimer = setTimeout(() => void loadUntilDone(number, Math.min(2 * wait, LONGEST_WAIT)), wait)
  }

  // A space whose devices were all offline had no readings to show.
  watch(
    () => link.devices.value.some(isOnline),
    (isBack) => isBack && space.spaceInfo.isAllOffline && void loading.load({ isRetry: true }),
  )

  // A device may have moved to other animals, which its cards would then feed; what is shared may be taken back.
  useWhileShown(UNTIL_NEXT_LOOK, () => {
    if (space.spaceInfo.id && !space.noSpaceReason) void loading.look()
  })

  function rest(): void {
    returns++
    clearTimeout(retryTimer)
  }

  /** Cards that stand already stay where they are: nothing may move under the finger of who returns. */
  function startStepLoading(): void {
    clearTimeout(moduleLoadTimer)
    moduleLoadTimer = setTimeout(() => (showSecondaryModules.value = true), moduleLoadDelay)
  }

  function handleNetworkStatus({ connected }: { connected: boolean }): void {
    const isBack = connected && !isNetworkConnected.value
    isNetworkConnected.value = connected
    if (isBack) comeBack()
  }

  /** Somebody changed what lives in a space. Every open page hears it. */
  async function handleReloadRequest(request?: { spaceId?: string | number }): Promise<void> {
    if (!request?.spaceId || String(request.spaceId) !== String(space.spaceInfo.id)) return
    closeSheets()
    showToast({ type: 'loading', centered: true })
    link.refresh()
    const isDone = await loading.load()
    showToast({ title: isDone ? '刷新成功' : '刷新失败', type: isDone ? 'success' : 'error', centered: true })
  }
  const stopListening = on('reloadPetDetail', handleReloadRequest)

  onHide(() => {
    rest()
    link.suspend()
  })
  onScopeDispose(() => {
    rest()
    clearTimeout(moduleLoadTimer)
    stopListening()
    link.close()
  })

  return { isNetworkConnected, showSecondaryModules, handleNetworkStatus }
}
