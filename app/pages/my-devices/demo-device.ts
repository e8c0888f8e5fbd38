import type { DeviceRecord } from '../../data/devices/device'

const HOUR = 3_600_000
const DAY = 24 * HOUR

/** Creates a device for the demo mode, which shows the page to users without a device. */
export const createDemoDevice = (): DeviceRecord => ({
  id: 'demo-device-001',
  name: '演示智能设备',
  productId: 'demo-product-001',
  productName: '智能网关 Pro',
  state: 'online',
  userName: '小满',
  location: '客厅',
  createTime: Date.now() - 30 * DAY,
  registerTime: Date.now() - 25 * DAY,
  onlineTime: Date.now() - HOUR,
})
