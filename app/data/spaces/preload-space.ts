import { withoutErrorToasts } from '../../services/request'
import { getLatestProperties, type DeviceRecord } from '../devices/device'
import { cacheDeviceValues, toValuesById } from '../devices/device-value-cache'
import { loadThingModel } from '../devices/thing-model'
import { createSpaceContentsCache, getSpaceContents } from './space-contents'

async function preloadDeviceValues({ id }: DeviceRecord): Promise<void> {
  const { data } = await getLatestProperties(id)
  if (Array.isArray(data)) cacheDeviceValues(id, toValuesById(data))
}

/**
 * Loads and caches the data that the page of a space shows first, because the user will probably open this space next.
 * Shows no error toasts, because the user hasn't asked for the data.
 */
export async function preloadSpace(spaceId: string): Promise<void> {
  const cache = createSpaceContentsCache(() => spaceId)
  const { data } = await withoutErrorToasts(() => getSpaceContents(spaceId, cache.getCachedData() ?? null))
  if (!data) return
  cache.setCachedData(data)
  const products = new Set(data.devices.map(({ productId }) => productId).filter(Boolean))
  await withoutErrorToasts(() =>
    Promise.all([...data.devices.map(preloadDeviceValues), ...[...products].map(loadThingModel)]),
  )
}
