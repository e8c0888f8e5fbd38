import type { CustomToastOptions } from '../../../composables/useFeedback'
import { isOnline, type DeviceRecord } from '../../../data/device'
import type { LinkCore } from './core'
import { CHOSEN_MODULES, keyOf, rememberDevice } from './modules'
import type { createReading } from './reading'

interface Needs {
  /** Turns the socket to the main device. */
  follow: () => void
  /** The user is busy with a control. */
  isOperating: () => boolean
}

/** The page's main device at the user's wish: another one, or the same anew. */
export function createMainDevice(core: LinkCore, reading: ReturnType<typeof createReading>, link: Needs) {
  const { devices, host } = core
  const { feedback } = host
  const tell = (message: string, type: CustomToastOptions['type']) => feedback.show({ message, type, simple: true })
  let isRefreshing = false

  function choose(device: DeviceRecord): void {
    devices.selectedDeviceId = device.id
    rememberDevice(host.place(), device)
    link.follow()
    feedback.show({ type: 'loading', centered: true })
  }

  async function read(deviceId: string): Promise<boolean> {
    const outcomes = await Promise.all([reading.loadDeviceDetail(deviceId), reading.loadDeviceProperties(deviceId)])
    return outcomes.some(Boolean)
  }

  return {
    isRefreshing: () => isRefreshing,

    async selectDevice(device: DeviceRecord): Promise<void> {
      if (!isOnline(device)) return tell('设备离线，无法获取数据', 'warning')
      if (device.id === devices.selectedDeviceId) return
      choose(device)
      const isRead = await read(device.id)
      if (devices.selectedDeviceId !== device.id) return
      if (isRead) {
        await core.loadModelOf(device)
        feedback.hide()
      } else {
        devices.selectedDeviceId = ''
        tell('加载失败', 'error')
      }
    },

    /** Also takes along the cards that have no device yet. */
    async selectDeviceFromPopup(device: DeviceRecord): Promise<void> {
      if (device.id === devices.selectedDeviceId) return
      choose(device)
      if (isOnline(device)) for (const name of CHOSEN_MODULES) devices[keyOf(name)] ||= device.id
      const [isRead] = await Promise.all([reading.loadDeviceProperties(device.id), core.loadModelOf(device)])
      if (devices.selectedDeviceId !== device.id) return
      if (isRead) feedback.show({ message: `已切换到设备"${device.name}"`, centered: true })
      else tell('设备切换失败', 'error')
    },

    async refreshDeviceData(): Promise<void> {
      if (isRefreshing) return
      if (link.isOperating()) return tell('操作进行中...', 'info')
      const device = core.findDevice(devices.selectedDeviceId) ?? devices.spaceDevices.find(isOnline)
      if (!device) return tell('没有可用设备', 'warning')
      devices.selectedDeviceId = device.id
      if (!isOnline(device)) return tell('设备离线', 'warning')
      isRefreshing = true
      tell('数据刷新中...', 'info')
      const isRead = await read(device.id)
      isRefreshing = false
      tell(isRead ? '刷新成功' : '刷新失败', isRead ? 'success' : 'error')
    },
  }
}
