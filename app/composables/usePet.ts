import { computed } from 'vue'
import { getPet } from '../data/pets/pet'
import { isSharedByOtherUser } from '../data/spaces/space'
import { createResponseCache } from '../services/response-cache'
import { useRecord } from './useRecord'
import { useAutoRefresh } from './useAutoRefresh'

/** Loads a pet and keeps it up to date, for pages that show the pet's records or pictures. */
export function usePet(id: string) {
  const pet = useRecord(() => getPet(id), { cache: createResponseCache(`pet_${id}`) })
  if (id) useAutoRefresh(() => pet)
  return {
    pet: pet.data,
    isGone: pet.isGone,
    /** Whether the user sees the pet in a shared space. Only the owner can change the pet. */
    isRecipient: computed(() => isSharedByOtherUser(pet.data.value ?? {})),
  }
}
