import { log } from './log'

type Handler = (payload?: never) => void

const handlers = new Map<string, Set<Handler>>()

/** Calls every listener of the event; one that throws does not keep the next from hearing it. */
export function emit(name: string, payload?: unknown): void {
  for (const handler of [...(handlers.get(name) ?? [])]) {
    try {
      ;(handler as (payload?: unknown) => void)(payload)
    } catch (error) {
      log('error', 'shell/events', `${name} 的监听器出错:`, error)
    }
  }
}

/** Listens to an app-wide event until the returned function is called. */
export function on<T = unknown>(name: string, handler: (payload: T) => void): () => void {
  const list = handlers.get(name) ?? new Set()
  handlers.set(name, list)
  list.add(handler as Handler)
  return () => void list.delete(handler as Handler)
}
