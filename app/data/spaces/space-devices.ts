import { RequestFailure, hasSucceeded } from '../../services/reply'
import { getDevice, listDevicesOfProducts, type DeviceRecord } from '../devices/device'
import { BINDING, type BindingType } from '../general/codes'
import { getSpaceDevices, type SpaceBinding } from './space'

/**
 * Loads a device that belongs to a space. Sends no request if the binding already contains enough data. Returns
 * undefined if the backend refuses access to the device, and rejects if there is no reply.
 */
export async function loadBoundDevice(binding: SpaceBinding): Promise<DeviceRecord | undefined> {
  const { objectId, objectName: name, productId, status: state } = binding
  const id = String(objectId)
  if (productId && state) return { id, name, productId, productName: '', state }
  try {
    const reply = await getDevice(id)
    return hasSucceeded(reply) ? reply.data : undefined
  } catch (error) {
    if (error instanceof RequestFailure) return undefined
    throw error
  }
}

/**
 * Loads the devices that belong to a space, and the user's devices of all products that belong to it. Leaves out
 * devices that can't be loaded.
 */
export async function loadSpaceDevices(spaceId: number | string): Promise<DeviceRecord[]> {
  const { code, msg, data } = await getSpaceDevices(spaceId)
  if (code !== 0 || !data) throw new Error(msg || '获取绑定对象失败')
  const getBindingsOfType = (type: BindingType) => data.filter((one) => one.objectType === type)

  const productIds = getBindingsOfType(BINDING.PRODUCT).flatMap(({ productId }) => productId || [])
  const [devices, productDevices] = await Promise.all([
    Promise.all(getBindingsOfType(BINDING.DEVICE).map((one) => loadBoundDevice(one).catch(() => undefined))),
    productIds.length ? listDevicesOfProducts(productIds) : null,
  ])
  const devicesById = new Map<string, DeviceRecord>()
  for (const device of [...devices, ...(productDevices?.data?.data ?? [])]) {
    if (device?.id && !devicesById.has(device.id)) devicesById.set(device.id, device)
  }
  return [...devicesById.values()]
}
