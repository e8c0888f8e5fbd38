import { computed, ref, shallowRef } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import { editShare, getExpiryTime, PERMANENT_DAYS, getSharedDevices, listShares } from '../../data/spaces/share'
import { getSpaceDevices } from '../../data/spaces/space'
import { formatExpiryText } from '../../data/general/time-labels'
import { hasSucceeded } from '../../services/reply'
import { showLoading, showToast } from '../../shell/overlays'
import { devicesAmong, withheldIn, type SharedDevice } from './shared-devices'
import { termOf, type OwnShare } from './shares-list'

/** How the backend is told "for ever" here; it is no date. */
const NEVER = 9999

const termIn = ({ expireTime }: OwnShare) => termOf(formatExpiryText(expireTime))

/** Changes for how long a space is shared, and which of its devices. */
export function useShareEditor(saved: () => unknown) {
  const isOpen = ref(false)
  const share = shallowRef<OwnShare | null>(null)
  const devices = shallowRef<SharedDevice[]>([])
  const withheld = shallowRef<ReadonlySet<string>>(new Set())
  const days = ref<number>()
  /** Ids of the devices that were shared when the editor opened. */
  let shared: string[] = []

  async function open(wanted: OwnShare) {
    const endLoading = showLoading('加载中...')
    const [granted, bindings] = await Promise.all([
      getSharedDevices(wanted.id),
      getSpaceDevices(wanted.petSpaceId),
    ]).catch(() => [])
    endLoading()
    if (!hasSucceeded(granted) || !granted.data || !hasSucceeded(bindings)) return showToast({ title: '加载失败' })
    shared = (granted.data.devices ?? []).map(({ deviceId }) => String(deviceId))
    share.value = wanted
    devices.value = devicesAmong(bindings.data)
    // A share of nothing cannot be saved, so a single device is on.
    const off = devices.value.length > 1 ? devices.value.filter(({ id }) => !shared.includes(id)) : []
    withheld.value = new Set(off.map(({ id }) => id))
    days.value = termIn(wanted)
    isOpen.value = true
  }

  async function save() {
    const opened = share.value!
    const isOn = ({ id }: SharedDevice) => !withheld.value.has(id)
    if (!devices.value.some(isOn)) {
      return showToast({ title: '至少需要开启一个设备', duration: 2000 })
    }
    const term = days.value === PERMANENT_DAYS ? NEVER : getExpiryTime(days.value!)
    const isTermLeft = days.value === termIn(opened)
    /** Another phone may have changed the share since: only what was changed here goes over it. */
    async function change() {
      const now = requireData(await listShares()).find(({ id }) => id === opened.id) ?? opened
      const withheldNow = (now.excludeItems ?? []).map(({ objectId }) => String(objectId))
      const granted = devices.value.filter((device) => {
        const isLeft = isOn(device) === shared.includes(device.id)
        return isLeft ? !withheldNow.includes(device.id) : isOn(device)
      })
      const expireTime = isTermLeft && now.expireTime !== opened.expireTime ? (now.expireTime ?? NEVER) : term
      return editShare(opened.id, expireTime, await withheldIn(opened.petSpaceId, granted))
    }
    if (!(await sendOrShowError(change, { loading: '保存中...', failed: '保存失败' }))) return
    showToast({ title: '保存成功', icon: 'success' })
    isOpen.value = false
    saved()
  }

  return {
    isOpen: computed(() => isOpen.value),
    share,
    devices,
    withheld,
    days,
    open,
    close: () => void (isOpen.value = false),
    save,
  }
}
export type ShareEditor = ReturnType<typeof useShareEditor>
