import { computed, watch, type Ref } from 'vue'
import type { LoadState } from '../../composables/useAutoRefresh'
import { showToast } from '../../shell/overlays'

/** Toast for users who try to like or answer sample content. */
export const SAMPLE_READ_ONLY_REASON = '演示内容不能互动，请刷新后再试'

/**
 * Replaces data that could not be loaded with a sample, if there is no older data. The sample disappears when the data
 * arrives. The component `LoadedContent` can show the returned `sourceOrSample`, with the error message below the
 * sample.
 */
export function useSampleFallback<Data>(
  source: LoadState & { data: Readonly<Ref<Data | null>>; isGone: Readonly<Ref<boolean>> },
  sample: Data,
  toastText: string,
) {
  const isSample = computed(() => !source.isKnown.value && !!source.errorMessage.value && !source.isGone.value)
  watch(isSample, (isShown) => isShown && showToast({ title: toastText }))
  return {
    isSample,
    sourceOrSample: {
      ...source,
      data: computed(() => (isSample.value ? sample : source.data.value)),
      isKnown: computed(() => isSample.value || source.isKnown.value),
    },
  }
}
