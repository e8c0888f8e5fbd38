/**
 * Limits how long callbacks and timers may run, for example while a page is open or while one device is being added.
 * When the scope ends, its timers are cancelled, later callbacks are ignored, and its child scopes end too.
 */
export interface CancellationScope {
  readonly isOver: boolean
  /** Cancels all timers and ignores all later callbacks of this scope. */
  end(): void
  /** Creates a scope that ends with this one or earlier. */
  createChild(): CancellationScope
  /** Wraps a callback, so that calls after the end of this scope do nothing. */
  ignoreAfterEnd<Args extends unknown[]>(callback: (...args: Args) => void): (...args: Args) => void
  /** Runs a task after a delay, unless the scope ends earlier. Call the returned function to cancel the task. */
  runAfter(milliseconds: number, task: () => void): () => void
  /** Runs a task when the scope ends, or immediately if it has already ended. */
  runOnEnd(task: () => void): void
}

export function createCancellationScope(): CancellationScope {
  let isOver = false
  const endListeners = new Set<() => void>()
  const scope: CancellationScope = {
    get isOver() {
      return isOver
    },
    end() {
      isOver = true
      for (const listener of endListeners) listener()
      endListeners.clear()
    },
    createChild() {
      const child = createCancellationScope()
      if (isOver) child.end()
      else endListeners.add(child.end)
      return child
    },
    ignoreAfterEnd:
      (callback) =>
      (...args) =>
        void (isOver || callback(...args)),
    runAfter(milliseconds, task) {
      if (isOver) return () => {}
      const cancelTimer = () => {
        clearTimeout(timer)
        endListeners.delete(cancelTimer)
      }
      const timer = setTimeout(() => {
        endListeners.delete(cancelTimer)
        task()
      }, milliseconds)
      endListeners.add(cancelTimer)
      return cancelTimer
    },
    runOnEnd: (task) => void (isOver ? task() : endListeners.add(task)),
  }
  return scope
}
