import { createListeners } from '../shell/listeners'

type Id = string | number

/** What one page or service tells all others, each with its payload. */
export interface AppEvents {
  darkModeChanged: boolean
  refreshPetList: void
  refreshSpaceList: void
  /** A pet was changed, or what lives in a space. */
  reloadPetDetail: { petId?: Id; spaceId?: Id; source?: string }
  shareCreated: void
}

type Name = keyof AppEvents

const events = new Map<Name, ReturnType<typeof createListeners<never>>>()

/** Tells everybody who listens to the event. */
export function emit<N extends Name>(name: N, ...[payload]: AppEvents[N] extends void ? [] : [AppEvents[N]]): void {
  events.get(name)?.tell(payload as never)
}

/** Listens to an app-wide event until the returned function is called. */
export function on<N extends Name>(name: N, handler: (payload: AppEvents[N]) => void): () => void {
  const listeners = events.get(name) ?? createListeners<never>(`services/events ${name}`)
  events.set(name, listeners)
  return listeners.add(handler)
}
