/*
 * Keeps the Bluetooth link to the selected device and runs the network search over it. One plugin
 * callback, registered during setup, receives the connection events and hands the result to the
 * function that `open` left in `waiting`. `connectToDevice` opens the link and goes on to
 * `scanWifiList`, which can also be called by itself and reopens a lost link through `whenOpen`.
 * Progress, networks and error texts go into the shared pairing state.
 */
import { settings } from '../../settings'
import { showToast } from '../../shell/overlays'
import { log } from '../../shell/log'
import { CONNECTION_EVENT, type ProvisionPlugin } from '../../shell/provisioning'
import type { Life } from './life'
import type { Pairing } from './usePairing'

/**
 * In milliseconds. Opening the link and searching for networks each have their own limit of this
 * length.
 */
const LIMIT = 30_000
/** The list is seen to arrive before it takes the screen. */
export const UNTIL_LIST_SHOWS = 400

/** Connects the phone with a new device and has the device look for Wi-Fi networks. */
export function useConnection(plugin: ProvisionPlugin | null, page: Life, pairing: Pairing) {
  const { state } = pairing
  let isOpen = false
  /** Hears how the connection that is being opened turned out; events that nobody waits for mean nothing. */
  let waiting: ((isOpen: boolean) => void) | null = null

  plugin?.onSetCallback(
    page.hear(({ opt, eventType }) => {
      if (opt !== 'onEvent') return
      log('log', 'pages/add-device', '蓝牙连接事件', eventType)
      // A lost link only clears the flag; it is opened again when `whenOpen` next needs it.
      if (eventType === CONNECTION_EVENT.LOST) isOpen = false
      if (eventType !== CONNECTION_EVENT.OPEN && eventType !== CONNECTION_EVENT.FAILED) return
      // Cleared before the call, so that a second event finds nothing to call, and a callback that
      // opens a new connection keeps the `waiting` it sets.
      const heard = waiting
      waiting = null
      heard?.(eventType === CONNECTION_EVENT.OPEN)
    }),
  )

  function disconnect() {
    isOpen = false
    // After a timeout, a late OPEN event must not count as success.
    waiting = null
    try {
      plugin?.disconnectDevice?.()
    } catch {
      // There was no connection.
    }
  }

  function open(onOpen: () => void, onFailure: (reason: string) => void) {
    const { address, capabilities = [] } = state.selectedDevice!
    if (!address) return onFailure('设备地址无效')
    const cancelLimit = pairing.life.after(LIMIT, () => {
      disconnect()
      onFailure('连接超时，请重试')
    })
    // Set before `connectBLEDevice` is called, so that no event can arrive before there is
    // something to receive it.
    waiting = pairing.life.hear((succeeded) => {
      cancelLimit()
      // Must come before `onOpen`, which leads to `whenOpen`: with the flag still false, that
      // would open the connection a second time.
      isOpen = succeeded
      if (succeeded) onOpen()
      else onFailure('设备连接失败')
    })
    const isThread = capabilities.some((one) => one === 'thread_scan' || one === 'thread_prov')
    const isKnown = plugin!.connectBLEDevice({
      address,
      security: 1,
      pop: settings.proofOfPossession,
      userName: isThread ? 'threadprov' : 'wifiprov',
    })
    // Only an explicit false means failure here; with any other value, undefined included, the
    // result comes as an event or the limit runs out.
    if (isKnown !== false) return
    cancelLimit()
    waiting = null
    onFailure('设备不在扫描列表中，请重新搜索')
  }

  function connectToDevice() {
    state.stage = 'connecting'
    state.connectingStep = 1
    open(
      () => scanWifiList(),
      (reason) => {
        pairing.end()
        showToast({ title: reason, duration: 2500 })
      },
    )
  }

  /** Hears of a new list of networks. */
  let onList = () => {}
  let search = pairing.life.begin()

  function scanWifiList() {
    search.end()
    search = pairing.life.begin()
    state.isScanningWifi = true
    state.wifiList = []
    // Remembered from the start of the search: the first search leads on to the list, while one
    // started from the list leaves the stage alone.
    const isConnecting = state.stage === 'connecting'
    if (isConnecting) state.connectingStep = 2

    function settle(trouble: string) {
      cancelLimit()
      state.isScanningWifi = false
      state.wifiTrouble = trouble
      if (trouble) showToast({ title: trouble, duration: 2500 })
      if (!isConnecting || state.stage !== 'connecting') return
      // An error shows the list view at once; a success waits 400 ms, so that step 3 can be seen.
      if (trouble) state.stage = 'networks'
      else pairing.life.after(UNTIL_LIST_SHOWS, () => (state.stage = 'networks'))
    }
    // Starts before the link is checked, so the 30 seconds include any time spent reopening it.
    const cancelLimit = search.after(LIMIT, () => settle('扫描超时，请点击重新扫描'))
    const scan = () =>
      plugin!.scanNetworks(
        search.hear(({ opt, wifiList = [] }) => {
          if (opt === 'onWiFiScanFailed') settle('WiFi扫描失败')
          if (opt !== 'onWifiListReceived') return
          state.wifiList = wifiList
          state.connectingStep = 3
          settle(wifiList.length ? '' : '未发现WiFi网络')
          onList()
        }),
      )
    whenOpen(search.hear(scan), search.hear(settle))
  }

  /** The connection is dropped while the app is away; what needs it opens it again. */
  function whenOpen(task: () => void, onFailure: (reason: string) => void) {
    if (isOpen) task()
    else open(task, onFailure)
  }

  return {
    connectToDevice,
    scanWifiList,
    whenOpen,
    disconnect,
    // Holds a single listener, so a second call replaces the first. It runs after `state.wifiList`
    // is set, also for an empty list, but not when the scan fails.
    hearOfLists: (listener: () => void) => void (onList = listener),
  }
}
export type Connection = ReturnType<typeof useConnection>
