import { ref } from 'vue'
import { useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import {
  openBluetoothSettings,
  requestBluetooth,
  requestPermissions,
  type ProvisionPlugin,
} from '../../shell/provisioning'
import { checkAndroidPermission, openAppSettings } from '../../shell/permissions'
import { systemInfo } from '../../shell/system'
import type { Life } from './life'

const PERMISSIONS = [
  'android.permission.BLUETOOTH_SCAN',
  'android.permission.BLUETOOTH_CONNECT',
  'android.permission.ACCESS_FINE_LOCATION',
  'android.permission.ACCESS_COARSE_LOCATION',
]
const nameOf = (permission: string) =>
  permission.includes('BLUETOOTH') ? '蓝牙' : permission.includes('LOCATION') ? '位置' : permission

/** From this system on a search finds nothing while the location service is off. */
const NEEDS_LOCATION_SERVICE = 28
const UNTIL_SCAN = 500
const BETWEEN_CHECKS = 1000
const MOST_CHECKS = 10

/** Sees to it that the phone may search for devices, and tells the user what is missing. */
export function useBluetooth(plugin: ProvisionPlugin | null, page: Life, startScan: () => void) {
  const askUser = useAskUser()
  const isAndroid = systemInfo().platform === 'android'
  const isBluetoothAuthorized = ref(false)
  /** The phone was found unfit: because of these permissions or, without any, because Bluetooth was off. */
  let missing: string[] | null = null

  async function initProvisionPlugin() {
    if (!plugin) return
    const deniedForGood = isAndroid ? await requestPermission(PERMISSIONS) : []
    if (page.isOver) return
    if (!deniedForGood.length) return checkBluetoothAndStart()
    missing = deniedForGood
    void showPermissionDeniedGuide(deniedForGood)
  }

  /** Those that the phone will not ask for again. */
  async function requestPermission(permissions: string[]): Promise<string[]> {
    try {
      const answer = await requestPermissions(permissions)
      log('log', 'pages/add-device', '权限', answer)
      return answer.deniedPermanently
    } catch (error) {
      log('warn', 'pages/add-device', error)
      return []
    }
  }

  async function showPermissionDeniedGuide(permissions: string[]) {
    const names = [...new Set(permissions.map(nameOf))].join('、')
    const wantsSettings = await askUser({
      title: '权限被永久拒绝',
      content: `【${names}】权限已被永久拒绝，请前往【设置 › 应用 › 权限管理】手动开启后重试`,
      theme: 'warning',
      confirmText: '去设置',
    })
    if (wantsSettings) void openAppSettings()
  }

  function checkBluetoothAndStart(onOff = () => {}) {
    plugin!.getBuildVersion(
      page.hear(({ version = 0 }) =>
        plugin!.isProviderEnabled(
          page.hear(({ enabled }) => {
            if (version >= NEEDS_LOCATION_SERVICE && !enabled) tellOfLocationService()
            plugin!.isBluetoothEnable(
              page.hear(({ enabled }) => {
                if (enabled) return begin()
                missing = []
                onOff()
              }),
            )
          }),
        ),
      ),
    )
  }

  let isTold = false
  function tellOfLocationService() {
    if (isTold) return
    isTold = true
    void askUser({
      title: '需要开启定位',
      content: '扫描蓝牙设备需要开启手机定位服务，请在系统设置中开启后重试',
      theme: 'warning',
      confirmText: '知道了',
      showCancel: false,
    })
  }

  function begin() {
    if (isBluetoothAuthorized.value) return
    isBluetoothAuthorized.value = true
    plugin!.createESPDevice({ transportType: 'TRANSPORT_BLE', securityType: 'SECURITY_1' })
    page.after(UNTIL_SCAN, startScan)
  }

  async function requestEnableBluetooth() {
    if (!isAndroid) {
      const wantsSettings = await askUser({
        title: '请开启蓝牙',
        content: '请前往【设置 › 蓝牙】手动开启蓝牙，开启后返回本页面重试',
        confirmText: '去设置',
        cancelText: '我知道了',
      })
      return void (wantsSettings && openBluetoothSettings())
    }
    lookout.end()
    lookout = page.begin()
    const { hear, after } = lookout
    /** The user is answering the system's question. */
    const lookOut = hear((checks: number) => {
      if (!checks) tellToTurnOn('未检测到开启蓝牙')
      else after(BETWEEN_CHECKS, () => checkBluetoothAndStart(() => lookOut(checks - 1)))
    })
    await requestBluetooth().then(
      () => lookOut(MOST_CHECKS),
      hear(() => tellToTurnOn('请开启蓝牙')),
    )
  }
  let lookout = page.begin()

  const tellToTurnOn = (title: string) =>
    void askUser({
      title,
      content: '请在系统设置中手动开启蓝牙，然后返回本页面重试',
      theme: 'warning',
      confirmText: '知道了',
      showCancel: false,
    })

  return {
    isBluetoothAuthorized,
    initProvisionPlugin,
    requestEnableBluetooth,
    /** The user may have been to the phone's settings. */
    checkAgain() {
      if (!isBluetoothAuthorized.value && missing?.every(checkAndroidPermission)) checkBluetoothAndStart()
    },
  }
}
