/**
 * How long something may still act: a page, a pairing with one device, one search. When it ends, its timers stop and
 * answers that come later reach nobody. What began within it ends with it.
 */
export interface Life {
  readonly isOver: boolean
  end(): void
  /** A shorter life within this one. */
  begin(): Life
  /** The listener hears only as long as this lasts. */
  hear<Args extends unknown[]>(listener: (...args: Args) => void): (...args: Args) => void
  /** Runs the task after so many milliseconds, unless the returned function is called before. */
  after(milliseconds: number, task: () => void): () => void
  /** Runs the task when this ends. */
  atEnd(task: () => void): void
}

export function createLife(): Life {
  let isOver = false
  const endings = new Set<() => void>()
  const life: Life = {
    get isOver() {
      return isOver
    },
    end() {
      isOver = true
      for (const end of endings) end()
      endings.clear()
    },
    begin() {
      const inner = createLife()
      if (isOver) inner.end()
      else endings.add(inner.end)
      return inner
    },
    hear:
      (listener) =>
      (...args) =>
        void (isOver || listener(...args)),
    after(milliseconds, task) {
      if (isOver) return () => {}
      const cancel = () => {
        clearTimeout(timer)
        endings.delete(cancel)
      }
      const timer = setTimeout(() => {
        endings.delete(cancel)
        task()
      }, milliseconds)
      endings.add(cancel)
      return cancel
    },
    atEnd: (task) => void (isOver ? task() : endings.add(task)),
  }
  return life
}
