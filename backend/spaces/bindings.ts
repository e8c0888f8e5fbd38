import type { BindableDevice } from '../../app/data/devices/device'
import { BINDING } from '../../app/data/general/codes'
import type { SpaceBinding } from '../../app/data/spaces/space'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, refuse } from '../core/routes'
import { findPetCategory, getPortraitUrl, findBreed } from '../pets/categories'
import { type Binding, DEVICES, createSpaceAccess, PETS } from './space-access'
import { findProduct } from '../devices/products'

/** When the app gets this code for a pet, it calls `UPDATE_BIND` to move the pet from its other space. */
const BOUND_ELSEWHERE = 400

/** Routes that list, add, move and remove the pets, plants and devices in a space. */
export const bindings: RouteModule = ({ api, store }) => {
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)

  function toSpaceBinding({ objectType, objectId }: Binding): SpaceBinding {
    if (objectType === BINDING.DEVICE) {
      const { id, name, productId, state } = devices.get(objectId)!
      const objectIcon = findProduct(productId)!.photoUrl
      return { objectType, objectId: id, objectName: name, objectIcon, productId, status: state }
    }
    const pet = pets.get(objectId)!
    const { id, name, avatar, cartoonImg, sex, birthday, catatoryId, varietyId } = pet
    return {
      objectType,
      objectId: id,
      objectName: name,
      avatar,
      avatarUrl: getPortraitUrl(pet),
      cartoonImg,
      sex,
      birthday,
      catatoryName: findPetCategory(catatoryId)!.name,
      varietyName: findBreed(varietyId)?.name,
    }
  }

  /** Reads the space and the pet or device from a request. Refuses unless the user owns both. */
  function requireOwnBinding(userId: number, input: Input) {
    const spaceId = access.requireOwnSpace(userId, input.text('spaceId')).id
    const id = input.text('objectId')
    const type = input.number('objectType')
    if (type === BINDING.PET) return { spaceId, type, id: access.requireOwnPet(userId, id).id }
    if (type === BINDING.DEVICE && devices.get(id)?.owner === userId) return { spaceId, type, id }
    refuse(NOT_POSSIBLE, '没有找到要绑定的宠物或设备')
  }

  api.get(PET_SPACE.GET_BIND, ({ user, input }) => {
    const bindings = access.getVisibleBindings(user.id, access.requireSpace(user.id, input.text('spaceId')))
    return ok(bindings.filter((binding) => input.matchesFilter('objectType', binding.objectType)).map(toSpaceBinding))
  })

  api.post(PET_SPACE.CREATE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = requireOwnBinding(user.id, input)
    const currentSpaceId = access.findSpaceId(type, id) ?? spaceId
    if (currentSpaceId !== spaceId)
      refuse(BOUND_ELSEWHERE, type === BINDING.PET ? '该宠物已在其他空间' : '该设备已在其他空间')
    return ok(access.moveToSpace(spaceId, type, id).id)
  })

  api.put(PET_SPACE.UPDATE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = requireOwnBinding(user.id, input)
    return ok(access.moveToSpace(spaceId, type, id).id)
  })

  api.delete(PET_SPACE.DELETE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = requireOwnBinding(user.id, input)
    if (access.findSpaceId(type, id) === spaceId) access.removeFromSpace(type, id)
    return ok(true)
  })

  api.get(PET_SPACE.GET_DEVICE_FOR_BIND, ({ user }) => {
    const unbound = devices.where('owner', user.id).filter((device) => !access.findSpaceId(BINDING.DEVICE, device.id))
    const toBindableDevice = ({ id, name, productId, state }: (typeof unbound)[number]): BindableDevice => ({
      deviceId: id,
      deviceName: name,
      productName: findProduct(productId)!.name,
      state,
    })
    return ok(unbound.map(toBindableDevice))
  })
}
