import { computed } from 'vue'
import { useRecord } from '../../composables/useRecord'
import {
  getConsumable,
  getConsumableItem,
  type ConsumableItem,
  type ConsumableRecord,
} from '../../data/devices/consumable'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { createResponseCacheByKey } from '../../services/response-cache'
import { usePage } from '../../shell/page'

/** What is known of one part of a device, and of such parts in general; either may be missing. */
export interface Consumable {
  record?: ConsumableRecord
  detail?: ConsumableItem
}

export function useConsumable() {
  const { id, consumableId = id, recordId } = usePage()!.query

  async function loadAll(): Promise<ApiResponse<Consumable>> {
    const [record, detail] = await Promise.allSettled([
      recordId ? getConsumable(recordId) : undefined,
      consumableId ? getConsumableItem(consumableId) : undefined,
    ])
    const dataOf = <Data>(part: PromiseSettledResult<ApiResponse<Data> | undefined>) =>
      part.status === 'fulfilled' && part.value && hasSucceeded(part.value) ? part.value.data : undefined
    // The days are in the record: without it the answer tells less than what is shown already.
    const shown = consumable.data.value
    if (record.status === 'rejected' && shown?.record) throw record.reason
    const found = { record: dataOf(record), detail: dataOf(detail) ?? shown?.detail }
    if (found.record || found.detail) return { code: 0, data: found }
    throw [record, detail].find((part) => part.status === 'rejected')?.reason ?? new Error('耗材数据不存在')
  }

  const consumable = useRecord(loadAll, {
    cache: createResponseCacheByKey('consumable', () => [recordId, consumableId].join()),
  })
  return { recordId, consumable, known: computed(() => consumable.data.value ?? {}) }
}
