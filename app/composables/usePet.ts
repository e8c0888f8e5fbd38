import { computed } from 'vue'
import { getPet } from '../data/pets/pet'
import { isInvited } from '../data/spaces/space'
import { createResponseCache } from '../services/response-cache'
import { useRecord } from './useRecord'
import { useUpkeep } from './useUpkeep'

/** The pet whose records or pictures a page shows. */
export function usePet(id: string) {
  const pet = useRecord(() => getPet(id), { copy: createResponseCache(`pet_${id}`) })
  if (id) useUpkeep(() => pet)
  return {
    pet: pet.data,
    isGone: pet.isGone,
    /** Sees it through a shared space; only its owner changes anything. */
    isGuest: computed(() => isInvited(pet.data.value ?? {})),
  }
}
