import { computed, type Ref } from 'vue'
import type { LoadState } from '../../composables/useAutoRefresh'

/**
 * For `LoadedContent`: the list of the period before stays in sight, faded (`isEarlier`), until the new one can take
 * its place. Nothing jumps while somebody turns the days.
 */
export function keepPreviousRows<Row, Source extends LoadState & { data: Readonly<Ref<Row[] | null>> }>(
  source: Source,
) {
  const isOutdated = computed(() => !source.isKnown.value && !source.errorMessage.value && !!source.data.value?.length)
  return { isOutdated, source: { ...source, isKnown: computed(() => source.isKnown.value || isOutdated.value) } }
}
