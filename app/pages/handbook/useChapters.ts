import { computed, onScopeDispose, ref, type Ref } from 'vue'

/** px below the top of the screen at which the next chapter counts as being read. */
const READING = 172
/** ms without movement after which a jump has arrived. */
const ARRIVED = 420

/** The chapter that the user reads, by what is in sight; another one can be jumped to. */
export function useChapters(scroller: Readonly<Ref<HTMLElement | null>>) {
  const current = ref(0)
  let jump: ReturnType<typeof setTimeout> | undefined
  const waitForArrival = () => {
    clearTimeout(jump)
    jump = setTimeout(() => (jump = undefined), ARRIVED)
  }
  onScopeDispose(() => clearTimeout(jump))

  const chapters = () => [...scroller.value!.querySelectorAll('[data-chapter]')]

  /** Call it when the user scrolls. */
  function follow() {
    // On the way to a chapter others pass by.
    if (jump) return waitForArrival()
    const { top } = scroller.value!.getBoundingClientRect()
    current.value = Math.max(
      0,
      chapters().findLastIndex((one) => one.getBoundingClientRect().top - top <= READING),
    )
  }
  function jumpTo(place: number) {
    current.value = place
    waitForArrival()
    chapters()[place]?.scrollIntoView({ behavior: 'smooth' })
  }

  return { chapter: computed({ get: () => current.value, set: jumpTo }), follow }
}
