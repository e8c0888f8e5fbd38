import { onScopeDispose, ref } from 'vue'
import { storage } from '../shell/storage'

type Space = { id: number | string }
/** px from the photo's top-left corner to the pet's. */
type Place = { x: number; y: number }

const DEFAULT_PLACE: Place = { x: 20, y: 80 }
const SAVE_DELAY = 120

const storageKey = (id: Space['id']) => `pet_pos_${id}`

function storedPlace({ id }: Space): Place {
  const place = storage.get<Place>(storageKey(id))
  return Number.isFinite(place?.x) && Number.isFinite(place?.y) ? place! : DEFAULT_PLACE
}

interface PetDragOptions {
  start?: Place
  /** False for pictures that share their place with no other page: they begin anew each time. */
  isKept?: boolean
}

/**
 * The cartoon pet on a space's photo, which the user puts where it pleases. All pages that show a space share its
 * place. `DraggablePet` draws it and passes the touches on.
 */
export function usePetDrag({ start = DEFAULT_PLACE, isKept = true }: PetDragOptions = {}) {
  const petPositions = ref<Record<Space['id'], Place>>({})
  /** Id of the space whose pet is in the user's hand; gestures of the page rest meanwhile. */
  const petDragging = ref<Space['id'] | null>(null)

  /** What to take off a touch to get the pet's place, and how far the pet may go. */
  let grip: Place = DEFAULT_PLACE
  let furthest: Place = DEFAULT_PLACE
  let next: Place | null = null
  let frame = 0
  const saves = new Map<Space['id'], ReturnType<typeof setTimeout>>()

  /** Keeps the pet in sight also where the photo is smaller than the one it was placed on. */
  function getPetStyle({ id }: Space) {
    const { x, y } = petPositions.value[id] ?? start
    return { transform: `translate(min(${x}px, 100cqw - 100%), min(${y}px, 100cqh - 100%))` }
  }

  function onPetTouchStart({ currentTarget, pointerId, clientX, clientY }: PointerEvent, { id }: Space) {
    const pet = currentTarget as HTMLElement
    pet.setPointerCapture(pointerId)
    const at = pet.getBoundingClientRect()
    const photo = pet.parentElement!.getBoundingClientRect()
    grip = { x: clientX - at.left + photo.left, y: clientY - at.top + photo.top }
    furthest = { x: photo.width - at.width, y: photo.height - at.height }
    petDragging.value = id
    clearTimeout(saves.get(id))
    saves.delete(id)
  }

  function onPetTouchMove({ clientX, clientY }: PointerEvent, { id }: Space) {
    if (petDragging.value !== id) return
    next = {
      x: Math.min(Math.max(0, clientX - grip.x), furthest.x),
      y: Math.min(Math.max(0, clientY - grip.y), furthest.y),
    }
    frame ||= requestAnimationFrame(movePet)
  }

  function movePet() {
    cancelAnimationFrame(frame)
    frame = 0
    if (next && petDragging.value !== null) petPositions.value[petDragging.value] = next
    next = null
  }

  /** Also called when the phone cancels the touch. */
  function onPetTouchEnd({ id }: Space) {
    if (petDragging.value !== id) return
    movePet()
    petDragging.value = null
    if (!isKept) return
    const save = () => {
      saves.delete(id)
      storage.trySet(storageKey(id), petPositions.value[id] ?? DEFAULT_PLACE)
    }
    saves.set(id, setTimeout(save, SAVE_DELAY))
  }

  /** Call it whenever the page's spaces have come, and when it returns to the front. */
  function restorePetPositions(spaces: Space[]) {
    for (const space of spaces) {
      const isInHand = petDragging.value === space.id || saves.has(space.id)
      if (!isInHand) petPositions.value[space.id] = storedPlace(space)
    }
  }

  onScopeDispose(() => {
    cancelAnimationFrame(frame)
    for (const save of saves.values()) clearTimeout(save)
  })

  return {
    petPositions,
    petDragging,
    getPetStyle,
    onPetTouchStart,
    onPetTouchMove,
    onPetTouchEnd,
    restorePetPositions,
  }
}

export type PetDrag = ReturnType<typeof usePetDrag>
