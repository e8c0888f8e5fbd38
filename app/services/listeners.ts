import { log } from '../shell/log'

export type Listener<T> = (value: T) => void

/** Who wants to hear of a change, in the order of joining; one that throws does not keep the next from hearing it. */
export function createListeners<T>(place: string) {
  const listeners: Listener<T>[] = []
  return {
    addListener: (listener: Listener<T>): void => void listeners.push(listener),
    removeListener(listener: Listener<T>): void {
      const index = listeners.indexOf(listener)
      if (index >= 0) listeners.splice(index, 1)
    },
    tell(value: T): void {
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
