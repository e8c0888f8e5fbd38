import { onScopeDispose, ref, watch } from 'vue'
import { withoutOfflineToasts } from '../../composables/useAutoRefresh'
import { on } from '../../services/events'
import { showToast } from '../../shell/overlays'
import { onHide, onShow } from '../../shell/page'
import type { DeviceLink } from './device-link/device-link'
import type { Space } from './useSpace'

interface SpaceUpdatesOptions {
  space: Space
  link: DeviceLink
  closeSheets: () => void
}

/** Milliseconds until the less important cards are loaded, so that the top of the page appears sooner. */
const MODULE_LOAD_DELAY_MS = 1000

/**
 * Keeps the space page up to date. Stays connected to the devices while the page is visible, and loads the data again
 * when the network is back or another page has changed the space.
 */
export function useSpaceUpdates({ space, link, closeSheets }: SpaceUpdatesOptions) {
  const isNetworkConnected = ref(true)
  const showSecondaryModules = ref(false)

  const connectToSpaceDevices = () => void link.setDevices(space.devices, space.areDevicesFromCache)
  watch([() => space.devices, () => space.areDevicesFromCache], connectToSpaceDevices)

  function refreshDataWhenReconnected({ connected }: { connected: boolean }): void {
    const isReconnected = connected && !isNetworkConnected.value
    isNetworkConnected.value = connected
    if (!isReconnected) return
    withoutOfflineToasts(link.resumeUpdates)
    void withoutOfflineToasts(space.refreshAllData)
  }

  /** Loads the data again after another page has changed the pets or devices of this space. */
  async function handleReloadRequest({ spaceId: changedSpaceId }: { spaceId?: string | number }): Promise<void> {
    if (!changedSpaceId || String(changedSpaceId) !== space.id) return
    closeSheets()
    showToast({ type: 'loading', centered: true })
    link.refresh()
    const isDone = await space.refreshAllData()
    showToast({ title: isDone ? '刷新成功' : '刷新失败', type: isDone ? 'success' : 'error', centered: true })
  }
  const stopListening = on('reloadPetDetail', handleReloadRequest)

  const moduleLoadTimer = setTimeout(() => (showSecondaryModules.value = true), MODULE_LOAD_DELAY_MS)
  function resumeDeviceUpdates(): void {
    isNetworkConnected.value = true
    withoutOfflineToasts(link.resumeUpdates)
  }
  function stopAllUpdates(): void {
    clearTimeout(moduleLoadTimer)
    stopListening()
    link.stopUpdates()
  }
  onShow(resumeDeviceUpdates)
  onHide(link.pauseUpdates)
  onScopeDispose(stopAllUpdates)

  return { isNetworkConnected, showSecondaryModules, handleNetworkStatus: refreshDataWhenReconnected }
}
