import { computed } from 'vue'
import { useRecord } from '../../composables/useRecord'
import {
  getDeviceConsumable,
  getConsumableDescription,
  type ConsumableItem,
  type ConsumableRecord,
} from '../../data/devices/consumable'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { createKeyedResponseCache } from '../../services/response-cache'
import { usePage } from '../../shell/page'

/** A part of a device (`record`) and general information about such parts (`detail`). One of them may be missing. */
export interface Consumable {
  record?: ConsumableRecord
  detail?: ConsumableItem
}

export function useConsumable() {
  const { id, consumableId = id, recordId } = usePage()!.query

  async function loadConsumable(): Promise<ApiResponse<Consumable>> {
    const [record, detail] = await Promise.allSettled([
      recordId ? getDeviceConsumable(recordId) : undefined,
      consumableId ? getConsumableDescription(consumableId) : undefined,
    ])
    const getData = <Data>(part: PromiseSettledResult<ApiResponse<Data> | undefined>) =>
      part.status === 'fulfilled' && part.value && hasSucceeded(part.value) ? part.value.data : undefined
    // If the record can't be loaded, throw an error, so that the page keeps the old record with the remaining days.
    const currentData = consumable.data.value
    if (record.status === 'rejected' && currentData?.record) throw record.reason
    const loadedData = { record: getData(record), detail: getData(detail) ?? currentData?.detail }
    if (loadedData.record || loadedData.detail) return { code: 0, data: loadedData }
    throw [record, detail].find((part) => part.status === 'rejected')?.reason ?? new Error('耗材数据不存在')
  }

  const consumable = useRecord(loadConsumable, {
    cache: createKeyedResponseCache('consumable', () => [recordId, consumableId].join()),
  })
  return { recordId, consumable, consumableData: computed(() => consumable.data.value ?? {}) }
}
