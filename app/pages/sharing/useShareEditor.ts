import { computed, ref, shallowRef } from 'vue'
import { attempt } from '../../composables/attempt'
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

  async function open(wanted: OwnShare) {
    const endLoading = showLoading('加载中...')
    const [granted, bindings] = await Promise.all([
      getSharedDevices(wanted.id),
      getSpaceDevices(wanted.petSpaceId),
    ]).catch(() => [])
    endLoading()
    if (!succeeded(granted) || !granted.data || !succeeded(bindings)) return showToast({ title: '加载失败' })
    const ids = (granted.data.devices ?? []).map(({ deviceId }) => String(deviceId))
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
    const isSaved = await attempt(async () => editShare(id, expireTime, await withheldIn(petSpaceId, granted)), {
      loading: '保存中...',
      failed: '保存失败',
    })
    if (!isSaved) return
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
