import { onScopeDispose, ref } from 'vue'
import { storage } from '../shell/storage'

type Space = { id: number | string }
/** Distance in px from the top left corner of the photo to that of the pet. */
type Position = { x: number; y: number }

const DEFAULT_POSITION: Position = { x: 20, y: 80 }
const SAVE_DELAY = 120

const getStorageKey = (spaceId: Space['id']) => `pet_pos_${spaceId}`

function readStoredPosition({ id }: Space): Position {
  const position = storage.get<Position>(getStorageKey(id))
  return Number.isFinite(position?.x) && Number.isFinite(position?.y) ? position! : DEFAULT_POSITION
}

interface PetDragOptions {
  initialPosition?: Position
  /** Whether to store the position, so that other pages show the pet at the same place. */
  shouldSave?: boolean
}

/**
 * Lets the user drag the cartoon pet on the photo of a space. All pages that show the space use the same position. The
 * component `DraggablePet` shows the pet and calls the touch handlers.
 */
export function usePetDrag({ initialPosition = DEFAULT_POSITION, shouldSave = true }: PetDragOptions = {}) {
  const petPositions = ref<Record<Space['id'], Position>>({})
  /** Id of the space whose pet is being dragged, or null. Other gestures of the page must be ignored meanwhile. */
  const petDragging = ref<Space['id'] | null>(null)

  /** Difference between the touched point and the position of the pet. */
  let touchOffset: Position = DEFAULT_POSITION
  let maxPosition: Position = DEFAULT_POSITION
  let nextPosition: Position | null = null
  let frame = 0
  const saveTimers = new Map<Space['id'], ReturnType<typeof setTimeout>>()

  /** Returns the CSS for a pet's position. Keeps the pet inside the photo, which can be smaller on other pages. */
  function getPetStyle({ id }: Space) {
    const { x, y } = petPositions.value[id] ?? initialPosition
    return { transform: `translate(min(${x}px, 100cqw - 100%), min(${y}px, 100cqh - 100%))` }
  }

  function onPetTouchStart({ currentTarget, pointerId, clientX, clientY }: PointerEvent, { id }: Space) {
    const pet = currentTarget as HTMLElement
    pet.setPointerCapture(pointerId)
    const petBox = pet.getBoundingClientRect()
    const photoBox = pet.parentElement!.getBoundingClientRect()
    touchOffset = { x: clientX - petBox.left + photoBox.left, y: clientY - petBox.top + photoBox.top }
    maxPosition = { x: photoBox.width - petBox.width, y: photoBox.height - petBox.height }
    petDragging.value = id
    clearTimeout(saveTimers.get(id))
    saveTimers.delete(id)
  }

  function onPetTouchMove({ clientX, clientY }: PointerEvent, { id }: Space) {
    if (petDragging.value !== id) return
    nextPosition = {
      x: Math.min(Math.max(0, clientX - touchOffset.x), maxPosition.x),
      y: Math.min(Math.max(0, clientY - touchOffset.y), maxPosition.y),
    }
    frame ||= requestAnimationFrame(movePet)
  }

  function movePet() {
    cancelAnimationFrame(frame)
    frame = 0
    if (nextPosition && petDragging.value !== null) petPositions.value[petDragging.value] = nextPosition
    nextPosition = null
  }

  /** Ends dragging. Also called when the phone cancels the touch. */
  function onPetTouchEnd({ id }: Space) {
    if (petDragging.value !== id) return
    movePet()
    petDragging.value = null
    if (!shouldSave) return
    const savePosition = () => {
      saveTimers.delete(id)
      storage.trySet(getStorageKey(id), petPositions.value[id] ?? DEFAULT_POSITION)
    }
    saveTimers.set(id, setTimeout(savePosition, SAVE_DELAY))
  }

  /** Reads the stored positions. Call this when the spaces are loaded and whenever the page becomes visible. */
  function restorePetPositions(spaces: Space[]) {
    for (const space of spaces) {
      const isMoving = petDragging.value === space.id || saveTimers.has(space.id)
      if (!isMoving) petPositions.value[space.id] = readStoredPosition(space)
    }
  }

  function cancelTimers() {
    cancelAnimationFrame(frame)
    for (const timer of saveTimers.values()) clearTimeout(timer)
  }
  onScopeDispose(cancelTimers)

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
