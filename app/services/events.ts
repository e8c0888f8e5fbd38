import { createListeners } from '../shell/listeners'

type Id = string | number

/** App-wide events and the types of their payloads. */
export interface AppEvents {
  darkModeChanged: boolean
  refreshPetList: void
  refreshSpaceList: void
  /** A pet was changed, or a pet or device was added to or removed from a space. */
  reloadPetDetail: { petId?: Id; spaceId?: Id; source?: string }
  shareCreated: void
}

type Name = keyof AppEvents

const events = new Map<Name, ReturnType<typeof createListeners<never>>>()

export function emit<N extends Name>(name: N, ...[payload]: AppEvents[N] extends void ? [] : [AppEvents[N]]): void {
  events.get(name)?.notify(payload as never)
}

/** Adds a listener to an app-wide event. The returned function removes it. */
export function on<N extends Name>(name: N, handler: (payload: AppEvents[N]) => void): () => void {
  const listeners = events.get(name) ?? createListeners<never>(`services/events ${name}`)
  events.set(name, listeners)
  return listeners.add(handler)
}
