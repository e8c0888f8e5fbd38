import { computed, type Ref } from 'vue'
import type { LoadState } from '../../composables/useAutoRefresh'

/**
 * Keeps the rows of the previous period visible until the next ones are loaded, so that the page doesn't jump. Pass the
 * returned `source` to `LoadedContent`. `isOutdated` is true while the old rows are shown.
 */
export function keepRowsWhileLoading<Row, Source extends LoadState & { data: Readonly<Ref<Row[] | null>> }>(
  source: Source,
) {
  const isOutdated = computed(() => !source.isKnown.value && !source.errorMessage.value && !!source.data.value?.length)
  return { isOutdated, source: { ...source, isKnown: computed(() => source.isKnown.value || isOutdated.value) } }
}
