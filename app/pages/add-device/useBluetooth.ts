import { ref } from 'vue'
import { useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import {
  openBluetoothSettings,
  askToTurnOnBluetooth,
  requestPermissions,
  type ProvisionPlugin,
} from '../../shell/provisioning'
import { checkAndroidPermission, openAppSettings } from '../../shell/permissions'
import { systemInfo } from '../../shell/system'
import type { CancellationScope } from './cancellation-scope'

const PERMISSIONS = [
  'android.permission.BLUETOOTH_SCAN',
  'android.permission.BLUETOOTH_CONNECT',
  'android.permission.ACCESS_FINE_LOCATION',
  'android.permission.ACCESS_COARSE_LOCATION',
]
const getPermissionLabel = (permission: string) =>
  permission.includes('BLUETOOTH') ? '蓝牙' : permission.includes('LOCATION') ? '位置' : permission

/** First Android API level on which a Bluetooth search finds nothing while the phone's location service is off. */
const FIRST_VERSION_WITH_LOCATION = 28
const SCAN_DELAY_MS = 500
const CHECK_INTERVAL_MS = 1000
const MAX_CHECKS = 10

/** Checks permissions and Bluetooth before the search for devices, and tells the user what is missing. */
export function useBluetooth(plugin: ProvisionPlugin | null, pageScope: CancellationScope, startScan: () => void) {
  const askUser = useAskUser()
  const isAndroid = systemInfo().platform === 'android'
  const isBluetoothAuthorized = ref(false)
  /**
   * Permissions that were missing at the last check. Empty if only Bluetooth was off, and null if there was no failed
   * check.
   */
  let missingPermissions: string[] | null = null

  async function initProvisionPlugin() {
    if (!plugin) return
    const deniedPermissions = isAndroid ? await requestPermission(PERMISSIONS) : []
    if (pageScope.isOver) return
    if (!deniedPermissions.length) return checkBluetoothAndStart()
    missingPermissions = deniedPermissions
    void showPermissionDeniedGuide(deniedPermissions)
  }

  /**
   * Asks for permissions. Returns those that the user has denied permanently, because the phone won't ask for them
   * again.
   */
  async function requestPermission(permissions: string[]): Promise<string[]> {
    try {
      const result = await requestPermissions(permissions)
      log('log', 'pages/add-device', '权限', result)
      return result.deniedPermanently
    } catch (error) {
      log('warn', 'pages/add-device', error)
      return []
    }
  }

  async function showPermissionDeniedGuide(permissions: string[]) {
    const labels = [...new Set(permissions.map(getPermissionLabel))].join('、')
    const wantsSettings = await askUser({
      title: '权限被永久拒绝',
      content: `【${labels}】权限已被永久拒绝，请前往【设置 › 应用 › 权限管理】手动开启后重试`,
      theme: 'warning',
      confirmText: '去设置',
    })
    if (wantsSettings) void openAppSettings()
  }

  /** Starts the search for devices if Bluetooth is on. Otherwise calls `onBluetoothOff`. */
  function checkBluetoothAndStart(onBluetoothOff = () => {}) {
    plugin!.getBuildVersion(
      pageScope.ignoreAfterEnd(({ version = 0 }) =>
        plugin!.isProviderEnabled(
          pageScope.ignoreAfterEnd(({ enabled }) => {
            if (version >= FIRST_VERSION_WITH_LOCATION && !enabled) showLocationHint()
            plugin!.isBluetoothEnable(
              pageScope.ignoreAfterEnd(({ enabled }) => {
                if (enabled) return startFirstScan()
                missingPermissions = []
                onBluetoothOff()
              }),
            )
          }),
        ),
      ),
    )
  }

  let wasLocationHintShown = false
  function showLocationHint() {
    if (wasLocationHintShown) return
    wasLocationHintShown = true
    void askUser({
      title: '需要开启定位',
      content: '扫描蓝牙设备需要开启手机定位服务，请在系统设置中开启后重试',
      theme: 'warning',
      confirmText: '知道了',
      showCancel: false,
    })
  }

  function startFirstScan() {
    if (isBluetoothAuthorized.value) return
    isBluetoothAuthorized.value = true
    plugin!.createESPDevice({ transportType: 'TRANSPORT_BLE', securityType: 'SECURITY_1' })
    pageScope.runAfter(SCAN_DELAY_MS, startScan)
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
    checkScope.end()
    checkScope = pageScope.createChild()
    const { ignoreAfterEnd, runAfter } = checkScope
    /** Checks every second whether the user has turned on Bluetooth in the phone's dialog. */
    const waitForBluetooth = ignoreAfterEnd((checksLeft: number) => {
      if (!checksLeft) showBluetoothHint('未检测到开启蓝牙')
      else runAfter(CHECK_INTERVAL_MS, () => checkBluetoothAndStart(() => waitForBluetooth(checksLeft - 1)))
    })
    await askToTurnOnBluetooth().then(
      () => waitForBluetooth(MAX_CHECKS),
      ignoreAfterEnd(() => showBluetoothHint('请开启蓝牙')),
    )
  }
  let checkScope = pageScope.createChild()

  const showBluetoothHint = (title: string) =>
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
    /** Checks again after the user returns to the app, because they may have changed the phone's settings. */
    checkBluetoothAgain() {
      if (!isBluetoothAuthorized.value && missingPermissions?.every(checkAndroidPermission)) checkBluetoothAndStart()
    },
  }
}
