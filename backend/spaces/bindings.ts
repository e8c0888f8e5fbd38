import type { BindableDevice } from '../../app/data/devices/device'
import { BINDING } from '../../app/data/general/codes'
import type { SpaceBinding } from '../../app/data/spaces/space'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type Area, type Input, NOT_POSSIBLE, ok, refuse } from '../core/area'
import { categoryOf, likenessOf, varietyOf } from '../pets/categories'
import { type Binding, DEVICES, homesOf, PETS } from './homes'
import { productOf } from '../devices/products'

/** The app answers this code by moving what lives elsewhere. */
const LIVES_ELSEWHERE = 400

/** Which animals, plants and devices are in which space. */
export const bindings: Area = ({ api, store }) => {
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const homes = homesOf(store)

  function recordOf({ objectType, objectId }: Binding): SpaceBinding {
    if (objectType === BINDING.DEVICE) {
      const { id, name, productId, state } = devices.get(objectId)!
      const objectIcon = productOf(productId)!.photoUrl
      return { objectType, objectId: id, objectName: name, objectIcon, productId, status: state }
    }
    const pet = pets.get(objectId)!
    const { id, name, avatar, cartoonImg, sex, birthday, catatoryId, varietyId } = pet
    return {
      objectType,
      objectId: id,
      objectName: name,
      avatar,
      avatarUrl: likenessOf(pet),
      cartoonImg,
      sex,
      birthday,
      catatoryName: categoryOf(catatoryId)!.name,
      varietyName: varietyOf(varietyId)?.name,
    }
  }

  /** What a call is about: a space, and a pet or device, all of them the caller's own. */
  function ownIn(userId: number, input: Input) {
    const spaceId = homes.ownSpace(userId, input.text('spaceId')).id
    const id = input.text('objectId')
    const type = input.number('objectType')
    if (type === BINDING.PET) return { spaceId, type, id: homes.ownPet(userId, id).id }
    if (type === BINDING.DEVICE && devices.get(id)?.owner === userId) return { spaceId, type, id }
    refuse(NOT_POSSIBLE, '没有找到要绑定的宠物或设备')
  }

  api.get(PET_SPACE.GET_BIND, ({ user, input }) => {
    const inside = homes.bindingsFor(user.id, homes.space(user.id, input.text('spaceId')))
    return ok(inside.filter((one) => input.takes('objectType', one.objectType)).map(recordOf))
  })

  api.post(PET_SPACE.CREATE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = ownIn(user.id, input)
    const home = homes.spaceIdOf(type, id) ?? spaceId
    if (home !== spaceId) refuse(LIVES_ELSEWHERE, type === BINDING.PET ? '该宠物已在其他空间' : '该设备已在其他空间')
    return ok(homes.bind(spaceId, type, id).id)
  })

  api.put(PET_SPACE.UPDATE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = ownIn(user.id, input)
    return ok(homes.bind(spaceId, type, id).id)
  })

  api.delete(PET_SPACE.DELETE_BIND, ({ user, input }) => {
    const { spaceId, type, id } = ownIn(user.id, input)
    if (homes.spaceIdOf(type, id) === spaceId) homes.unbind(type, id)
    return ok(true)
  })

  api.get(PET_SPACE.GET_DEVICE_FOR_BIND, ({ user }) => {
    const free = devices.where('owner', user.id).filter((one) => !homes.spaceIdOf(BINDING.DEVICE, one.id))
    const recordOf = ({ id, name, productId, state }: (typeof free)[number]): BindableDevice => ({
      deviceId: id,
      deviceName: name,
      productName: productOf(productId)!.name,
      state,
    })
    return ok(free.map(recordOf))
  })
}
