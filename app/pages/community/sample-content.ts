import { computed, watch, type Ref } from 'vue'
import type { LoadState } from '../../composables/useAutoRefresh'
import { showToast } from '../../shell/overlays'

/** Why nothing can be done to what is not real. */
export const SAMPLE_OBSTACLE = '演示内容不能互动，请刷新后再试'

/**
 * Shows a sample where nothing has come yet and the backend cannot be asked. It never takes the place of what is there,
 * and goes as soon as the real thing comes; `LoadedContent` says why it is not here.
 */
export function withSample<Data>(
  source: LoadState & { data: Readonly<Ref<Data | null>>; isGone: Readonly<Ref<boolean>> },
  sample: Data,
  told: string,
) {
  const isSample = computed(() => !source.isKnown.value && !!source.errorMessage.value && !source.isGone.value)
  watch(isSample, (now) => now && showToast({ title: told }))
  return {
    isSample,
    shown: {
      ...source,
      data: computed(() => (isSample.value ? sample : source.data.value)),
      isKnown: computed(() => isSample.value || source.isKnown.value),
    },
  }
}
