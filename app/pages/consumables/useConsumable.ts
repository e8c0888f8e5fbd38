import { computed, ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import {
  getConsumable,
  getConsumableItem,
  type ConsumableItem,
  type ConsumableRecord,
} from '../../data/devices/consumable'
import { succeeded, type ApiResponse } from '../../services/reply'
import { storedCopies } from '../../services/stored-copy'
import { onLoad } from '../../shell/page'

/** What is known of one part of a device, and of such parts in general; either may be missing. */
export interface Consumable {
  record?: ConsumableRecord
  detail?: ConsumableItem
}

export function useConsumable() {
  const consumableId = ref('')
  const recordId = ref('')
  onLoad((query) => {
    consumableId.value = query.consumableId || query.id || ''
    recordId.value = query.recordId ?? ''
  })

  async function loadAll(): Promise<ApiResponse<Consumable>> {
    const [record, detail] = await Promise.allSettled([
      recordId.value ? getConsumable(recordId.value) : undefined,
      consumableId.value ? getConsumableItem(consumableId.value) : undefined,
    ])
    const dataOf = <Data>(part: PromiseSettledResult<ApiResponse<Data> | undefined>) =>
      part.status === 'fulfilled' && part.value && succeeded(part.value) ? part.value.data : undefined
    // Without its record an answer would take the place of more than it tells.
    const shown = consumable.data.value
    if (record.status === 'rejected' && shown?.record) throw record.reason
    const found = { record: dataOf(record), detail: dataOf(detail) ?? shown?.detail }
    if (found.record || found.detail) return { code: 0, data: found }
    throw [record, detail].find((part) => part.status === 'rejected')?.reason ?? new Error('耗材数据不存在')
  }

  const chosen = () => [recordId.value, consumableId.value].join()
  const consumable = useRecord(loadAll, { choice: chosen, copy: storedCopies('consumable', chosen) })
  return { recordId, consumable, known: computed(() => consumable.data.value ?? {}) }
}
