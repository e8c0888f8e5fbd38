import { computed, onScopeDispose, ref, type Ref } from 'vue'

/** px below the top of the screen at which the next chapter counts as being read. */
const READING = 172
/** ms without movement after which a jump has arrived. */
const ARRIVED = 420

/** The chapter that the user reads, by what is in sight; another one can be jumped to. */
export function useChapters(scroller: Readonly<Ref<HTMLElement | null>>) {
  const current = ref(0)
  let jump: ReturnType<typeof setTimeout> | undefined
  const endJump = () => {
    clearTimeout(jump)
    jump = undefined
  }
  const waitForArrival = () => {
    clearTimeout(jump)
    jump = setTimeout(endJump, ARRIVED)
  }
  onScopeDispose(endJump)

  const chapters = () => [...scroller.value!.querySelectorAll('[data-chapter]')]

  /** Call it when the page scrolls. */
  function follow() {
    // On the way to a chapter others pass by.
    if (jump) return waitForArrival()
    // It may still glide on while the page is leaving.
    if (!scroller.value) return
    const { scrollTop, clientHeight, scrollHeight } = scroller.value
    const { top } = scroller.value.getBoundingClientRect()
    const all = chapters()
    const isAtEnd = scrollTop + clientHeight > scrollHeight - 2
    const reached = all.findLastIndex((one) => one.getBoundingClientRect().top - top <= READING)
    current.value = Math.max(0, isAtEnd ? all.length - 1 : reached)
  }
  function jumpTo(place: number) {
    current.value = place
    waitForArrival()
    chapters()[place]?.scrollIntoView({ behavior: 'smooth' })
  }

  return {
    chapter: computed({ get: () => current.value, set: jumpTo }),
    follow,
    /** Call it when the user takes hold of the page. */
    endJump,
  }
}
