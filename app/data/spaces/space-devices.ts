import { succeeded } from '../../services/reply'
import { log } from '../../shell/log'
import { BINDING, type BindingType } from '../general/codes'
import { getDevice, listDevicesOfProducts, type DeviceRecord } from '../devices/device'
import { getSpaceDevices } from './space'

/** One that cannot be read is left out. */
async function readDevice(id: string): Promise<DeviceRecord[]> {
  try {
    const reply = await getDevice(id)
    return succeeded(reply) && reply.data ? [reply.data] : []
  } catch (failure) {
    log('warn', 'data/space-devices', '获取设备详情失败:', id, failure)
    return []
  }
}

/** The devices that are bound to a space, then those of the products that are. */
export async function loadSpaceDevices(spaceId: number | string): Promise<DeviceRecord[]> {
  const { code, msg, data } = await getSpaceDevices(spaceId)
  if (code !== 0 || !data) throw new Error(msg || '获取绑定对象失败')
  const idsOf = (type: BindingType, id: 'objectId' | 'productId') =>
    data.filter((one) => one.objectType === type && one[id]).map((one) => String(one[id]))

  const productIds = idsOf(BINDING.PRODUCT, 'productId')
  const [bound, ofProducts] = await Promise.all([
    Promise.all(idsOf(BINDING.DEVICE, 'objectId').map(readDevice)),
    productIds.length ? listDevicesOfProducts(productIds) : null,
  ])
  const devices = new Map<string, DeviceRecord>()
  for (const device of [...bound.flat(), ...(ofProducts?.data?.data ?? [])]) {
    if (device.id && !devices.has(device.id)) devices.set(device.id, device)
  }
  return [...devices.values()]
}
