import { computed, type Ref } from 'vue'
import type { LoadState } from '../../composables/useAutoRefresh'

/**
 * For `LoadedContent`: the list of the period before stays in sight, faded (`isEarlier`), until the new one can take
 * its place. Nothing jumps while somebody turns the days.
 */
export function withEarlierPicture<Row, Source extends LoadState & { data: Readonly<Ref<Row[] | null>> }>(
  source: Source,
) {
  const isEarlier = computed(() => !source.isKnown.value && !source.errorMessage.value && !!source.data.value?.length)
  return { isEarlier, source: { ...source, isKnown: computed(() => source.isKnown.value || isEarlier.value) } }
}
