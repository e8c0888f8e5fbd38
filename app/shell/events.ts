import { createListeners } from './listeners'

const events = new Map<string, ReturnType<typeof createListeners<unknown>>>()

/** Tells everybody who listens to the event. */
export const emit = (name: string, payload?: unknown): void => events.get(name)?.tell(payload)

/** Listens to an app-wide event until the returned function is called. */
export function on<T = unknown>(name: string, handler: (payload: T) => void): () => void {
  const listeners = events.get(name) ?? createListeners<unknown>(`shell/events ${name}`)
  events.set(name, listeners)
  return listeners.add(handler as (payload: unknown) => void)
}
