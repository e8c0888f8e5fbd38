import { onScopeDispose } from 'vue'
import { BINDING } from '../../data/general/codes'
import { getDevice, type DeviceRecord } from '../../data/devices/device'
import { getPet, type PetRecord } from '../../data/pets/pet'
import { changeHomeCard } from '../../data/spaces/home-cards'
import { getSpace, getSpaceDevices, type SpaceBinding, type SpaceRecord } from '../../data/spaces/space'
import { $staticUrl } from '../../services/environment'
import { isGone, messageOf, RequestFailure, succeeded } from '../../services/reply'
import { TransportFailure } from '../../shell/http'
import { log } from '../../shell/log'
import type { PageNotices } from './cards/usePageNotices'
import type { DeviceLink } from './device-link/device-link'
import { recallSpace, rememberSpace, takeSpaceRecord, type SpacePet, type SpaceState } from './space-state'
import { showToast } from '../../shell/overlays'

interface Needs {
  space: SpaceState
  link: DeviceLink
  notices: PageNotices
  loadSmartScenes: () => Promise<void>
}

/** Answers may overtake each other: each call is told whether its answer is newer than what is shown. */
function createOrder() {
  let asked = 0
  let shown = 0
  return () => {
    const number = ++asked
    return () => number > shown && (shown = number) > 0
  }
}

/** Milliseconds that an empty page may wait before it says so. */
const PATIENCE = 300

/** Milliseconds until what was lost on the way is asked for again. */
const SECOND_TRY = 1000

/** Fills the page: the pet, its space, and what lives there. What could not be read stays as it was. */
export function useSpaceLoading({ space, link, notices, loadSmartScenes }: Needs) {
  const askForSpace = createOrder()
  const askForContents = createOrder()
  /** The load of what lives in the space; it goes on while the page is in use already. True when it came. */
  let contents: Promise<boolean> = Promise.resolve(true)
  let hasRecord = false
  let isFirstLoad = true
  /** Until the first picture stands, the page says that it is loading. */
  let cover: ReturnType<typeof setTimeout> | undefined

  let isLeft = false
  onScopeDispose(() => (isLeft = true))
  const later = <T>(tryAgain: () => Promise<T>) =>
    new Promise<T>((resolve) => setTimeout(() => isLeft || resolve(tryAgain()), SECOND_TRY))

  // ---- What lives in the space ----

  async function loadSpacePets(bindings: SpaceBinding[]): Promise<void> {
    const shown = new Map(space.spacePetList.map(({ id, avatar }) => [String(id), avatar]))
    const pets = bindings.map(({ objectId, objectName, cartoonImg, avatar, varietyName, catatoryName }): SpacePet => {
      const own = String(objectId) === space.petId ? space.petInfo.avatar : ''
      return {
        id: objectId,
        name: objectName || '未知宠物',
        avatar: $staticUrl(cartoonImg || avatar || own || shown.get(String(objectId))),
        varietyName: varietyName ?? '',
        catatoryName: catatoryName ?? '',
      }
    })
    space.spacePetList = pets
    const isPictured = ({ avatar, id }: SpacePet) => avatar || String(id) === space.petId
    if (pets.every(isPictured)) return
    const pictured = await Promise.all(pets.map(async (pet) => (isPictured(pet) ? pet : withPicture(pet))))
    if (space.spacePetList === pets) space.spacePetList = pictured
  }

  async function withPicture(pet: SpacePet): Promise<SpacePet> {
    const reply = await getPet(pet.id).catch(() => null)
    return succeeded(reply) ? { ...pet, avatar: $staticUrl(reply.data?.avatar || reply.data?.cartoonImg) } : pet
  }

  /**
   * Undefined for a device that may not be read any more; one that only could not be read stays as it was. Without its
   * record a device has no card, so one that nothing is known of is asked for twice.
   */
  async function loadDevice(id: string, isSecondTry = false): Promise<DeviceRecord | undefined> {
    try {
      const reply = await getDevice(id)
      if (succeeded(reply) && reply.data) return reply.data
      showToast({ title: '获取设备详情失败', type: 'warning', simple: true })
    } catch (failure) {
      log('warn', 'space-detail', '获取设备详情失败:', id, failure)
      if (failure instanceof RequestFailure) return undefined
    }
    const known = link.findDevice(id)
    return known || isSecondTry ? known : later(() => loadDevice(id, true))
  }

  /** Most bindings tell all that the page needs of their device; the others lead to its record. */
  function deviceOf({ objectId, objectName, productId, status }: SpaceBinding): DeviceRecord | undefined {
    return productId && status
      ? { id: String(objectId), name: objectName, productId, productName: '', state: status }
      : undefined
  }

  async function loadSpaceBindObjects(): Promise<boolean> {
    const { spaceId } = space
    if (!spaceId) return true
    const isNews = askForContents()
    try {
      const reply = await getSpaceDevices(spaceId)
      if (!succeeded(reply) || !reply.data) return false
      const { data } = reply
      const pets = loadSpacePets(data.filter((one) => one.objectType === BINDING.PET))
      const bound = new Map(
        data.filter((one) => one.objectType === BINDING.DEVICE).map((one) => [String(one.objectId), one]),
      )
      const devices = await Promise.all([...bound].map(([id, binding]) => deviceOf(binding) ?? loadDevice(id)))
      if (!isNews()) return true
      const found = devices.filter((one) => !!one)
      space.deviceCount = bound.size
      rememberSpace(space, found)
      const isLive = await link.takeDevices(found)
      await pets
      return isLive
    } catch (failure) {
      log('warn', 'space-detail', '加载空间绑定对象失败:', failure)
      return false
    }
  }

  // ---- The space ----

  /** Begins with what is known of it. */
  function openSpace(spaceId: string): void {
    space.spaceId = spaceId
    notices.loadMessageQueue()
    const devices = recallSpace(space)
    if (devices.length) void link.takeDevices(devices, true)
  }

  /** Settles with the space's record; `contents` goes on. False when no space came. */
  async function loadSpaceInfo(): Promise<boolean> {
    const isNews = askForSpace()
    contents = loadSpaceBindObjects()
    const { isFavorite } = space.spaceInfo
    let record: SpaceRecord | undefined
    try {
      const reply = await getSpace(space.spaceId)
      if (succeeded(reply)) record = reply.data
    } catch (failure) {
      log('warn', 'space-detail', '加载空间失败:', failure)
      // The network's trouble is told elsewhere.
      if (failure instanceof TransportFailure) return false
      if (isGone(failure)) return isNews() && loseSpace()
    }
    if (!isNews()) return true
    if (record) {
      hasRecord = true
      // A mark that the user changed meanwhile is newer than this answer.
      const isMarked = space.spaceInfo.isFavorite
      takeSpaceRecord(space, isMarked === isFavorite ? record : { ...record, isFavorite: isMarked! })
    } else if (!hasRecord) space.spaceLoadError = true
    return !!record
  }

  /** Somebody deleted it elsewhere. A pet can get another home. */
  function loseSpace(): false {
    hasRecord = false
    changeHomeCard(space.spaceId, null)
    space.noSpaceReason = 'space_deleted'
    if (space.petId) space.spaceId = ''
    return false
  }

  async function loadSpaceDetailBySpaceId(): Promise<boolean> {
    const [isLoaded] = await Promise.all([loadSpaceInfo(), loadSmartScenes()])
    return isLoaded
  }

  const livesHere = ({ spaceId }: Pick<PetRecord, 'spaceId'>) => String(spaceId ?? '') === space.spaceId

  async function loadPetDetail(isRetry: boolean): Promise<boolean> {
    try {
      const reply = await getPet(space.petId).catch((failure) => {
        if (space.spaceInfo.id) return null
        throw failure
      })
      // The space that is on show may still answer.
      if (!reply) return await loadSpaceDetailBySpaceId()
      const { code, data } = reply
      if (!data || ![0, 200].includes(code as number)) throw new Error('获取宠物详情失败')
      space.petInfo = { ...data, avatar: $staticUrl(data.avatar) }
      if (data.spaceId) {
        if (!livesHere(data)) openSpace(String(data.spaceId))
        await loadSpaceInfo()
        if (space.noSpaceReason) return false
        if (space.spaceLoadError) throw new Error('空间加载失败')
      } else {
        Object.assign(space, {
          spaceId: '',
          spaceInfo: {},
          spacePetList: [],
          spaceDeviceProperties: [],
          deviceCount: 0,
        })
        await link.takeDevices([])
      }
    } catch (failure) {
      if (isGone(failure)) {
        space.noSpaceReason = 'pet_deleted'
        return false
      }
      const message = messageOf(failure, '加载宠物信息失败')
      if (!isRetry) showToast({ title: message, type: 'error', simple: true })
      return false
    }
    await loadSmartScenes()
    return true
  }

  async function loadAll(isRetry: boolean): Promise<boolean> {
    const isLoaded = await (space.petId ? loadPetDetail(isRetry) : loadSpaceDetailBySpaceId())
    clearTimeout(cover)
    space.isPageLoading = false
    return (await contents) && isLoaded
  }

  /** Everything anew. True when all of it came. A retry that nobody asked for fails without a word. */
  async function load({ isRetry = false } = {}): Promise<boolean> {
    if (!space.spaceId && !space.petId) return false
    if (isFirstLoad) cover = setTimeout(() => (space.isPageLoading = true), PATIENCE)
    isFirstLoad = false
    space.isFilling = true
    let isComplete = await loadAll(isRetry)
    const isEmpty = space.deviceCount === null && !space.spaceLoadError
    if (!isComplete && isEmpty) isComplete = await later(() => loadAll(true))
    space.isFilling = false
    return isComplete
  }

  /** What other phones have changed of the space that is on show; the pet may have moved to another. */
  async function look(): Promise<void> {
    const pet = space.petId ? getPet(space.petId).catch(() => null) : null
    await loadSpaceInfo()
    const { data } = (await pet) ?? {}
    if (data && !livesHere(data)) void load({ isRetry: true })
  }

  return { openSpace, look, load, loadSpaceBindObjects }
}

export type SpaceLoading = ReturnType<typeof useSpaceLoading>
