import { computed, ref, shallowRef } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import { editShare, getExpiryTime, PERMANENT_DAYS, getSharedDevices, listShares } from '../../data/spaces/share'
import { getSpaceDevices } from '../../data/spaces/space'
import { formatExpiryText } from '../../data/general/time-labels'
import { hasSucceeded } from '../../services/reply'
import { showLoading, showToast } from '../../shell/overlays'
import { toSharedDevices, getExcludedDeviceIds, type SharedDevice } from './shared-devices'
import { roundUpToSelectableDays, type OwnShare } from './shares-list'

/** The value of `expireTime` for a share that never expires. The backend doesn't treat it as a date. */
const NO_EXPIRY = 9999

/** Returns the duration in days that is selected when the user begins to edit a share. */
const getPreselectedDays = ({ expireTime }: OwnShare) => roundUpToSelectableDays(formatExpiryText(expireTime))

/** Lets the user edit a share: for how many days it is valid, and which devices it includes. */
export function useShareEditor(onSaved: () => unknown) {
  const isOpen = ref(false)
  const share = shallowRef<OwnShare | null>(null)
  const devices = shallowRef<SharedDevice[]>([])
  const excludedIds = shallowRef<ReadonlySet<string>>(new Set())
  const days = ref<number>()
  /** Ids of the devices that were shared when the editor was opened. */
  let sharedIds: string[] = []

  async function openEditor(shareToEdit: OwnShare) {
    const endLoading = showLoading('加载中...')
    const [sharedDevicesReply, bindings] = await Promise.all([
      getSharedDevices(shareToEdit.id),
      getSpaceDevices(shareToEdit.petSpaceId),
    ]).catch(() => [])
    endLoading()
    if (!hasSucceeded(sharedDevicesReply) || !sharedDevicesReply.data || !hasSucceeded(bindings))
      return showToast({ title: '加载失败' })
    sharedIds = (sharedDevicesReply.data.devices ?? []).map(({ deviceId }) => String(deviceId))
    share.value = shareToEdit
    devices.value = toSharedDevices(bindings.data)
    // A share without devices can't be saved. So if the space has only one device, it is selected.
    const excludedDevices = devices.value.length > 1 ? devices.value.filter(({ id }) => !sharedIds.includes(id)) : []
    excludedIds.value = new Set(excludedDevices.map(({ id }) => id))
    days.value = getPreselectedDays(shareToEdit)
    isOpen.value = true
  }

  async function saveShare() {
    const openedShare = share.value!
    const isShared = ({ id }: SharedDevice) => !excludedIds.value.has(id)
    if (!devices.value.some(isShared)) {
      return showToast({ title: '至少需要开启一个设备', duration: 2000 })
    }
    const newExpireTime = days.value === PERMANENT_DAYS ? NO_EXPIRY : getExpiryTime(days.value!)
    const isDurationUnchanged = days.value === getPreselectedDays(openedShare)
    /**
     * Saves the share. Another phone may have changed it in the meantime, so this only replaces values that the user
     * has changed here.
     */
    async function sendChangedShare() {
      const currentShare = requireData(await listShares()).find(({ id }) => id === openedShare.id) ?? openedShare
      const currentExcludedIds = currentShare.excludeItems?.map(({ objectId }) => String(objectId)) ?? []
      const allowedDevices = devices.value.filter((device) => {
        const isUnchanged = isShared(device) === sharedIds.includes(device.id)
        return isUnchanged ? !currentExcludedIds.includes(device.id) : isShared(device)
      })
      const expireTime =
        isDurationUnchanged && currentShare.expireTime !== openedShare.expireTime
          ? (currentShare.expireTime ?? NO_EXPIRY)
          : newExpireTime
      return editShare(openedShare.id, expireTime, await getExcludedDeviceIds(openedShare.petSpaceId, allowedDevices))
    }
    if (!(await sendOrShowError(sendChangedShare, { loading: '保存中...', failed: '保存失败' }))) return
    showToast({ title: '保存成功', icon: 'success' })
    isOpen.value = false
    onSaved()
  }

  const closeEditor = () => void (isOpen.value = false)

  return {
    isOpen: computed(() => isOpen.value),
    share,
    devices,
    excludedIds,
    days,
    open: openEditor,
    close: closeEditor,
    save: saveShare,
  }
}
export type ShareEditor = ReturnType<typeof useShareEditor>
