import { computed, onScopeDispose, ref, type Ref } from 'vue'

/**
 * Distance in px from the top of the scrolling area. The last chapter that begins above this line counts as the current
 * one.
 */
const READING_LINE = 172
/** Milliseconds without scrolling after which a jump to a chapter is finished. */
const JUMP_END_DELAY = 420

/** Finds out which chapter the user is reading. Setting `currentChapter` scrolls to another chapter. */
export function useCurrentChapter(scroller: Readonly<Ref<HTMLElement | null>>) {
  const currentIndex = ref(0)
  let jumpTimer: ReturnType<typeof setTimeout> | undefined
  /** Ends a jump, so that scrolling changes the current chapter again. */
  const endJumpToChapter = () => {
    clearTimeout(jumpTimer)
    jumpTimer = undefined
  }
  const endJumpWhenScrollingStops = () => {
    clearTimeout(jumpTimer)
    jumpTimer = setTimeout(endJumpToChapter, JUMP_END_DELAY)
  }
  onScopeDispose(endJumpToChapter)

  const getChapters = () => [...scroller.value!.querySelectorAll('[data-chapter]')]

  /** Updates the current chapter. Call this when the page scrolls. */
  function updateCurrentChapter() {
    // During a jump, the page scrolls past other chapters, which are ignored.
    if (jumpTimer) return endJumpWhenScrollingStops()
    // The page can still scroll after it was closed.
    if (!scroller.value) return
    const { scrollTop, clientHeight, scrollHeight } = scroller.value
    const { top } = scroller.value.getBoundingClientRect()
    const chapters = getChapters()
    const isAtEnd = scrollTop + clientHeight > scrollHeight - 2
    const readIndex = chapters.findLastIndex((chapter) => chapter.getBoundingClientRect().top - top <= READING_LINE)
    currentIndex.value = Math.max(0, isAtEnd ? chapters.length - 1 : readIndex)
  }
  function jumpToChapter(index: number) {
    currentIndex.value = index
    endJumpWhenScrollingStops()
    getChapters()[index]?.scrollIntoView({ behavior: 'smooth' })
  }

  return {
    currentChapter: computed({ get: () => currentIndex.value, set: jumpToChapter }),
    updateCurrentChapter,
    /** Call this when the user touches the page or turns the mouse wheel. */
    endJumpToChapter,
  }
}
