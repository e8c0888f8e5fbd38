import { computed, ref, shallowRef } from 'vue'
import { showToast } from '../../shell/overlays'
import type { ProvisionPlugin, ScannedDevice } from '../../shell/provisioning'
import type { Life } from './life'

/** The maker's devices begin so; whatever else is near is none of ours. */
const PREFIX = 'DV'
const MODEL = /^DV([A-Z0-9]{6}).$/

const WINDOW = 10_000
const UNTIL_RESTART = 1000
const MOST_RESTARTS = 10
const UNTIL_RESUMED = 800

/** By this a device is known again: each one tells of itself many times. */
export const keyOf = ({ address, name = '', serviceUuid = '' }: ScannedDevice) => address || `${name}_${serviceUuid}`

/** Looks for new devices around the phone. */
export function useScan(plugin: ProvisionPlugin | null, page: Life) {
  const discovering = ref(false)
  /** The search is over: nothing begins or goes on by itself. */
  const isDone = ref(false)
  /** Whatever was found, in the order in which it was. */
  const deviceList = shallowRef<ScannedDevice[]>([])
  /** Product names by model code. */
  const skuMap = shallowRef<Record<string, string>>({})
  const known = new Set<string>()
  let restarts = 0
  let scan = page.begin()
  let cancelLimit = () => {}
  let wasDiscovering = false

  function endScan() {
    scan.end()
    scan = page.begin()
    discovering.value = false
  }

  function stopBLEScan() {
    endScan()
    try {
      plugin?.stopScan()
    } catch {
      // None was running.
    }
  }

  function startBLEScan() {
    if (discovering.value || page.isOver) return
    if (!plugin) return showToast({ title: '插件未初始化' })
    stopBLEScan()
    deviceList.value = []
    known.clear()
    discovering.value = true
    isDone.value = false
    limitWindow()
    plugin.startScan(
      { prefix: PREFIX, transport: 'ble' },
      scan.hear(({ opt, device, msg }) => {
        if (opt === 'onDeviceFound' && device) add(device)
        if (opt !== 'onScanStartFailed' && opt !== 'onFailure') return
        endScan()
        isDone.value = true
        if (opt === 'onScanStartFailed') showToast({ title: msg || '扫描启动失败', duration: 2000 })
      }),
    )
  }

  /** From the first find on there is this much time for others to appear; without any it starts over. */
  function limitWindow() {
    cancelLimit()
    cancelLimit = scan.after(WINDOW, () => {
      stopBLEScan()
      if (deviceList.value.length || restarts >= MOST_RESTARTS) return void (isDone.value = true)
      restarts++
      scan.after(UNTIL_RESTART, startBLEScan)
    })
  }

  function add(device: ScannedDevice) {
    if (known.has(keyOf(device))) return
    known.add(keyOf(device))
    deviceList.value = [...deviceList.value, device]
    if (deviceList.value.length === 1) limitWindow()
  }

  function searchDevice() {
    stopBLEScan()
    restarts = 0
    startBLEScan()
  }

  const filteredDeviceList = computed(() => deviceList.value.filter(({ name }) => name?.startsWith(PREFIX)))

  function getDisplayName(device: ScannedDevice | null) {
    const model = MODEL.exec(device?.name ?? '')?.[1]
    return (model && skuMap.value[model]) || device?.name || '未知设备'
  }

  /** Tells devices of one name apart; 0 where there is only one. */
  function getDeviceNumber(device: ScannedDevice) {
    const alike = filteredDeviceList.value.filter((one) => getDisplayName(one) === getDisplayName(device))
    return alike.length > 1 ? alike.indexOf(device) + 1 : 0
  }

  /** What passes in the background does not count. */
  function pause() {
    wasDiscovering = discovering.value
    cancelLimit()
  }
  function resume() {
    if (!wasDiscovering) return
    wasDiscovering = false
    if (discovering.value) limitWindow()
    else page.after(UNTIL_RESUMED, startBLEScan)
  }

  return {
    discovering,
    isDone,
    deviceList,
    filteredDeviceList,
    skuMap,
    startBLEScan,
    stopBLEScan,
    searchDevice,
    getDisplayName,
    getDeviceNumber,
    pause,
    resume,
  }
}
export type Scan = ReturnType<typeof useScan>
