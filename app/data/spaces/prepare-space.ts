import { withoutErrorToasts } from '../../services/request'
import { getLatestProperties, type DeviceRecord } from '../devices/device'
import { keepValues, valuesIn } from '../devices/kept-values'
import { loadThingModel } from '../devices/thing-model'
import { copyOfContents, getSpaceContents } from './space-contents'

async function prepareDevice({ id }: DeviceRecord): Promise<void> {
  const { data } = await getLatestProperties(id)
  if (Array.isArray(data)) keepValues(id, valuesIn(data))
}

/**
 * Fetches what the page of a space shows first, for one that is likely to be opened next. Nobody has asked for it, so
 * nobody is told when it fails.
 */
export async function prepareSpace(spaceId: string): Promise<void> {
  const copy = copyOfContents(() => spaceId)
  const { data } = await withoutErrorToasts(() => getSpaceContents(spaceId, copy.get() ?? null))
  if (!data) return
  copy.set(data)
  const products = new Set(data.devices.map(({ productId }) => productId).filter(Boolean))
  await withoutErrorToasts(() =>
    Promise.all([...data.devices.map(prepareDevice), ...[...products].map(loadThingModel)]),
  )
}
