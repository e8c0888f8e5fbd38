import { log } from './log'

type Listener<T> = (value: T) => void

/** Who wants to hear of something, in the order of joining; one that throws does not keep the next from hearing it. */
export function createListeners<T = void>(place: string) {
  const listeners: Listener<T>[] = []

  function remove(listener: Listener<T>): void {
    const index = listeners.indexOf(listener)
    if (index >= 0) listeners.splice(index, 1)
  }

  return {
    /** The returned function ends it. */
    add(listener: Listener<T>): () => void {
      listeners.push(listener)
      return () => remove(listener)
    },
    remove,
    notify(value: T): void {
      for (const listener of [...listeners]) {
        try {
          listener(value)
        } catch (error) {
          log('error', place, '监听器执行失败:', error)
        }
      }
    },
  }
}
