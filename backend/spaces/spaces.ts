import { BINDING } from '../../app/data/general/codes'
import type { SpaceReading, SpaceRecord } from '../../app/data/spaces/space'
import { PET } from '../../app/services/endpoints/pets'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import {
  type RouteModule,
  type Input,
  MAX_NAME_LENGTH,
  NOT_POSSIBLE,
  ok,
  paginate,
  refuse,
  toRoutePath,
} from '../core/routes'
import { getTimeZone } from '../core/periods'
import {
  findPetCategory,
  getPortraitUrl,
  isSpaceSuitable,
  findSpaceTemplate,
  getSpaceTemplates,
} from '../pets/categories'
import { getDeviceValues } from '../devices/device-simulation'
import { type Binding, type Device, DEVICES, createSpaceAccess, PETS, type Space, SPACES } from './space-access'
import { sortForCategory, findProduct } from '../devices/products'
import { stopScenesInSpace } from '../devices/scenes'

/** Maximum number of spaces of one user. There is a limit because some replies contain all of them, without pages. */
const MAX_SPACES = 500

/** Routes for spaces. A space is a habitat such as a tank, a cage or a balcony, with its pets, plants and devices. */
export const spaces: RouteModule = ({ api, store, bus }) => {
  const table = store.open(SPACES)
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)
  bus.on('account-deleted', access.removeUserFromSpaces)

  /** Returns the picture of the first pet in a space. It is shown while the owner has chosen no cartoon picture. */
  function getFirstPetImage(bindings: Binding[]): string {
    const pet = pets.get(bindings.find((binding) => binding.objectType === BINDING.PET)?.objectId ?? '')
    return pet ? pet.cartoonImg || getPortraitUrl(pet) : ''
  }

  /** Creates the reply for one user. Favourites, and the pets and devices that are visible, differ between users. */
  function toSpaceRecord(userId: number, space: Space): SpaceRecord {
    const { id, name, description, catatoryId, spaceTemplateId, createTime } = space
    const category = findPetCategory(catatoryId)!
    const template = findSpaceTemplate(spaceTemplateId)
    const defaultSpaceImg = template?.cover ?? category.cover
    const bindings = access.getVisibleBindings(userId, space)
    const devicesInSpace = bindings
      .filter((binding) => binding.objectType === BINDING.DEVICE)
      .map((binding) => devices.get(binding.objectId)!)
    return {
      id,
      name,
      description,
      type: category.type,
      catatoryId,
      catatoryName: category.name,
      spaceTemplateId,
      spaceTemplateName: template?.name,
      spaceImag: space.spaceImag || defaultSpaceImg,
      defaultSpaceImg,
      spaceCartoonImag: space.spaceCartoonImag || getFirstPetImage(bindings),
      isFavorite: space.favouriteOf.includes(userId) ? 1 : 0,
      isInvited: space.owner !== userId,
      creator: space.owner,
      isAllOffline: devicesInSpace.length > 0 && devicesInSpace.every((device) => device.state !== 'online'),
      deviceCount: devicesInSpace.length,
      petCount: bindings.filter((binding) => binding.objectType === BINDING.PET).length,
      topicProp: getShownReadings(devicesInSpace, category.id),
      createTime,
    }
  }

  /**
   * Reads and checks the fields that a request changes. A cover equal to the default one is saved as empty, so that it
   * changes with the template.
   */
  function readChanges(input: Input, space?: Space): Partial<Space> {
    const changes: Partial<Space> = {}
    for (const field of ['name', 'description', 'spaceImag', 'spaceCartoonImag'] as const) {
      if (input.has(field)) changes[field] = input.text(field, field === 'name' ? MAX_NAME_LENGTH : undefined)
    }
    if (changes.name === '') refuse(NOT_POSSIBLE, '空间名称不能为空')
    if (input.has('spaceTemplateId')) changes.spaceTemplateId = input.number('spaceTemplateId')
    if (changes.spaceTemplateId && !findSpaceTemplate(changes.spaceTemplateId)) refuse(NOT_POSSIBLE, '没有这个模板')
    if (input.text('catatoryId') && !findPetCategory(input.text('catatoryId'))) refuse(NOT_POSSIBLE, '没有这个种类')
    const category = findPetCategory(input.text('catatoryId')) ?? findSpaceTemplate(changes.spaceTemplateId)?.category
    if (category) changes.catatoryId = category.id
    if (space && changes.spaceImag === toSpaceRecord(space.owner, space).defaultSpaceImg) changes.spaceImag = ''
    return changes
  }

  api.get(PET_SPACE.PAGE, ({ user, input }) => {
    const found = access
      .getVisibleSpaces(user.id)
      .filter(
        (space) =>
          input.matchesFilter('catatoryId', space.catatoryId) &&
          input.matchesFilter('catatoryType', findPetCategory(space.catatoryId)?.type),
      )
    const { list, total } = paginate(found, input)
    return ok({ list: list.map((space) => toSpaceRecord(user.id, space)), total })
  })

  api.get(PET_SPACE.GETSHARE, ({ user, input }) => {
    const found = access
      .getOwnSpaces(user.id)
      .filter(
        (space) =>
          isSpaceSuitable(space.catatoryId, input.text('catatoryId')) &&
          input.matchesFilter('spaceTemplateId', space.spaceTemplateId),
      )
    return ok(paginate(found, input).list.map((space) => toSpaceRecord(user.id, space)))
  })

  api.get(PET_SPACE.GET_MY_SPACE, ({ user, input }) =>
    ok(paginate(access.getOwnSpaces(user.id), input).list.map((space) => toSpaceRecord(user.id, space))),
  )

  api.get(PET_SPACE.GET_FOR_BIND, ({ user }) =>
    ok(access.getOwnSpaces(user.id).map((space) => toSpaceRecord(user.id, space))),
  )

  api.get(PET_SPACE.GET, ({ user, input }) =>
    ok({ ...toSpaceRecord(user.id, access.requireSpace(user.id, input.text('id'))), ...getTimeZone() }),
  )

  api.post(PET_SPACE.CREATE, ({ user, input }) => {
    const { name, catatoryId, ...rest } = readChanges(input)
    if (!name) refuse(NOT_POSSIBLE, '空间名称不能为空')
    if (!catatoryId) refuse(NOT_POSSIBLE, '请选择空间类型')
    if (access.getOwnSpaces(user.id).length >= MAX_SPACES) refuse(NOT_POSSIBLE, `最多添加${MAX_SPACES}个空间`)
    const space = table.add({
      spaceTemplateId: null,
      spaceImag: '',
      spaceCartoonImag: '',
      ...rest,
      name,
      catatoryId,
      owner: user.id,
      favouriteOf: [],
      createTime: Date.now(),
    })
    return ok(space.id)
  })

  api.put(PET_SPACE.UPDATE, ({ user, input }) => {
    const space = access.requireOwnSpace(user.id, input.text('id'))
    table.update(space.id, readChanges(input, space))
    return ok(true)
  })

  api.put(PET_SPACE.UPDATE_CARTOON, ({ user, input }) => {
    const space = access.requireOwnSpace(user.id, input.text('spaceId'))
    const pet = access.requireOwnPet(user.id, input.text('petId'))
    if (!pet.cartoonImg) refuse(NOT_POSSIBLE, '该宠物还没有卡通图')
    table.update(space.id, { spaceCartoonImag: pet.cartoonImg })
    return ok(true)
  })

  api.delete(PET_SPACE.DELETE, ({ user, input }) => {
    const space = access.requireOwnSpace(user.id, input.text('id'))
    access.removeSpace(space)
    stopScenesInSpace(store, space)
    return ok(true)
  })

  api.post(toRoutePath(PET_SPACE.FAVORITE), ({ user, input }) => {
    const space = access.requireSpace(user.id, input.text('spaceId'))
    const others = space.favouriteOf.filter((id) => id !== user.id)
    table.update(space.id, { favouriteOf: input.text('isFavorite') === '1' ? [...others, user.id] : others })
    return ok(true)
  })

  api.post(toRoutePath(PET_SPACE.INVITED_DELETE), ({ user, input }) => {
    const space = access.requireSpace(user.id, input.text('spaceId'))
    if (space.owner === user.id) refuse(NOT_POSSIBLE, '这是您自己的空间')
    access.leaveSpace(user.id, space.id)
    return ok(true)
  })

  api.get(PET.GET_TEMPLATES_BYDEVICE, ({ input }) =>
    ok(getSpaceTemplates(findProduct(input.text('productId'))?.categories ?? [])),
  )
}

/**
 * Returns one value for each type of reading, such as the temperature. It always comes from the first device that has
 * it, even while that device is offline. Then it is the last known value.
 */
function getShownReadings(devices: Device[], category: number): SpaceReading[] {
  const found = new Map<string, SpaceReading>()
  for (const device of sortForCategory(category, devices)) {
    const { id: deviceId, state } = device
    const { properties, shownUnits: shown } = findProduct(device.productId)!
    const values = getDeviceValues(device, Date.now())
    for (const [property, unit] of Object.entries(shown)) {
      if (found.has(property)) continue
      const { name: propertyName, valueType } = properties.find((item) => item.id === property)!
      const value = values[property]
      found.set(property, { property, propertyName, value, unit, type: valueType.type, state, deviceId })
    }
  }
  return [...found.values()]
}
