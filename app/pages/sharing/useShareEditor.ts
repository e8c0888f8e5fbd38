import { computed, ref, shallowRef } from 'vue'
import { attempt } from '../../composables/attempt'
import { dataOf } from '../../composables/newest-answer'
import { editShare, expiryIn, FOREVER, getSharedDevices } from '../../data/spaces/share'
import { getSpaceDevices } from '../../data/spaces/space'
import { formatExpiryText } from '../../data/general/time-labels'
import { succeeded } from '../../services/reply'
import { showLoading, showToast } from '../../shell/overlays'
import { devicesAmong, withheldIn, type SharedDevice } from './shared-devices'
import { termOf, type OwnShare } from './shares-list'

/** How the backend is told "for ever" here; it is no date. */
const NEVER = 9999

/** Changes for how long a space is shared, and which of its devices. */
export function useShareEditor(saved: () => unknown) {
  const isOpen = ref(false)
  const share = shallowRef<OwnShare | null>(null)
  const devices = shallowRef<SharedDevice[]>([])
  const withheld = shallowRef<ReadonlySet<string>>(new Set())
  const days = ref<number>()
  /** Ids of the devices that were shared when the editor opened. */
  let before: string[] = []
  const sharedIn = async (id: number) =>
    (dataOf(await getSharedDevices(id)).devices ?? []).map(({ deviceId }) => String(deviceId))

  async function open(wanted: OwnShare) {
    const endLoading = showLoading('加载中...')
    const [ids, bindings] = await Promise.all([sharedIn(wanted.id), getSpaceDevices(wanted.petSpaceId)]).catch(() => [])
    endLoading()
    if (!ids || !succeeded(bindings)) return showToast({ title: '加载失败' })
    before = ids
    share.value = wanted
    devices.value = devicesAmong(bindings.data)
    // A share of nothing cannot be saved, so a single device is on.
    const off = devices.value.length > 1 ? devices.value.filter(({ id }) => !ids.includes(id)) : []
    withheld.value = new Set(off.map(({ id }) => id))
    days.value = termOf(formatExpiryText(wanted.expireTime))
    isOpen.value = true
  }

  async function save() {
    const { id, petSpaceId } = share.value!
    const granted = devices.value.filter((device) => !withheld.value.has(device.id))
    if (!granted.length) {
      return showToast({ title: '至少需要开启一个设备', duration: 2000 })
    }
    const expireTime = days.value === FOREVER ? NEVER : expiryIn(days.value!)
    /** Another phone may have changed the share since: only what was switched here goes over it. */
    async function change() {
      const now = await sharedIn(id)
      const shared = devices.value.filter((device) => {
        const isOn = granted.includes(device)
        return isOn === before.includes(device.id) ? now.includes(device.id) : isOn
      })
      return editShare(id, expireTime, await withheldIn(petSpaceId, shared))
    }
    if (!(await attempt(change, { loading: '保存中...', failed: '保存失败' }))) return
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
