import { RequestFailure, hasSucceeded } from '../../services/reply'
import { getDevice, listDevicesOfProducts, type DeviceRecord } from '../devices/device'
import { BINDING, type BindingType } from '../general/codes'
import { getSpaceDevices, type SpaceBinding } from './space'

/**
 * The device that is bound to a space. Most bindings tell all that a page needs of it, the others lead to its record.
 * Undefined for one that may not be read any more; fails when it only could not be read.
 */
export async function boundDevice(binding: SpaceBinding): Promise<DeviceRecord | undefined> {
  const { objectId, objectName: name, productId, status: state } = binding
  const id = String(objectId)
  if (productId && state) return { id, name, productId, productName: '', state }
  try {
    const reply = await getDevice(id)
    return hasSucceeded(reply) ? reply.data : undefined
  } catch (failure) {
    if (failure instanceof RequestFailure) return undefined
    throw failure
  }
}

/** The devices that are bound to a space, then those of the products that are. One that cannot be read is left out. */
export async function loadSpaceDevices(spaceId: number | string): Promise<DeviceRecord[]> {
  const { code, msg, data } = await getSpaceDevices(spaceId)
  if (code !== 0 || !data) throw new Error(msg || '获取绑定对象失败')
  const bound = (type: BindingType) => data.filter((one) => one.objectType === type)

  const productIds = bound(BINDING.PRODUCT).flatMap(({ productId }) => productId || [])
  const [devices, ofProducts] = await Promise.all([
    Promise.all(bound(BINDING.DEVICE).map((one) => boundDevice(one).catch(() => undefined))),
    productIds.length ? listDevicesOfProducts(productIds) : null,
  ])
  const all = new Map<string, DeviceRecord>()
  for (const device of [...devices, ...(ofProducts?.data?.data ?? [])]) {
    if (device?.id && !all.has(device.id)) all.set(device.id, device)
  }
  return [...all.values()]
}
