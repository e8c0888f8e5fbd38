import { log } from './log'

type Listener<T> = (value: T) => void

/**
 * Creates a list of listeners, which are called in the order in which they were added. If a listener throws, the error
 * is logged under `moduleName` and the next listener is still called.
 */
export function createListeners<T = void>(moduleName: string) {
  const listeners: Listener<T>[] = []

  function remove(listener: Listener<T>): void {
    const index = listeners.indexOf(listener)
    if (index >= 0) listeners.splice(index, 1)
  }

  return {
    /** Adds a listener. Call the returned function to remove it. */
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
          log('error', moduleName, '监听器执行失败:', error)
        }
      }
    },
  }
}
