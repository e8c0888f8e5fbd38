import { BINDING } from '../../app/data/general/codes'
import type { SpaceReading, SpaceRecord } from '../../app/data/spaces/space'
import { PET } from '../../app/services/endpoints/pets'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type Area, type Input, LONGEST_NAME, NOT_POSSIBLE, ok, pageOf, refuse, route } from '../core/area'
import { zoneOfDays } from '../core/periods'
import { categoryOf, likenessOf, suits, templateOf, templatesFor } from '../pets/categories'
import { valuesOf } from '../devices/device-simulation'
import { type Binding, type Device, DEVICES, homesOf, PETS, type Space, SPACES } from './homes'
import { inOrderFor, productOf } from '../devices/products'
import { endScenesIn } from '../devices/scenes'

/** Of one user: some lists of them go to the phone as a whole. */
const MOST = 500

/** Habitats: a tank, a terrarium, a cage, a balcony, with the animals, plants and devices in them. */
export const spaces: Area = ({ api, store, bus }) => {
  const all = store.open(SPACES)
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const homes = homesOf(store)
  bus.on('account-deleted', homes.forget)

  /** Who is to be seen in a space for which nobody has chosen: the first that lives there. */
  function residentIn(inside: Binding[]): string {
    const pet = pets.get(inside.find((one) => one.objectType === BINDING.PET)?.objectId ?? '')
    return pet ? pet.cartoonImg || likenessOf(pet) : ''
  }

  /** A space as one user sees it. */
  function recordOf(userId: number, space: Space): SpaceRecord {
    const { id, name, description, catatoryId, spaceTemplateId, createTime } = space
    const category = categoryOf(catatoryId)!
    const template = templateOf(spaceTemplateId)
    const defaultSpaceImg = template?.cover ?? category.cover
    const bindings = homes.bindingsFor(userId, space)
    const inside = bindings.filter((one) => one.objectType === BINDING.DEVICE).map((one) => devices.get(one.objectId)!)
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
      spaceCartoonImag: space.spaceCartoonImag || residentIn(bindings),
      isFavorite: space.favouriteOf.includes(userId) ? 1 : 0,
      isInvited: space.owner !== userId,
      creator: space.owner,
      isAllOffline: inside.length > 0 && inside.every((device) => device.state !== 'online'),
      deviceCount: inside.length,
      petCount: bindings.filter((one) => one.objectType === BINDING.PET).length,
      topicProp: readingsOf(inside, category.id),
      createTime,
    }
  }

  /** What a call wants to change; a cover equal to the default one is no choice of its own. */
  function changesIn(input: Input, space?: Space): Partial<Space> {
    const changes: Partial<Space> = {}
    for (const field of ['name', 'description', 'spaceImag', 'spaceCartoonImag'] as const) {
      if (input.has(field)) changes[field] = input.text(field, field === 'name' ? LONGEST_NAME : undefined)
    }
    if (changes.name === '') refuse(NOT_POSSIBLE, '空间名称不能为空')
    if (input.has('spaceTemplateId')) changes.spaceTemplateId = input.number('spaceTemplateId')
    if (changes.spaceTemplateId && !templateOf(changes.spaceTemplateId)) refuse(NOT_POSSIBLE, '没有这个模板')
    if (input.text('catatoryId') && !categoryOf(input.text('catatoryId'))) refuse(NOT_POSSIBLE, '没有这个种类')
    const category = categoryOf(input.text('catatoryId')) ?? templateOf(changes.spaceTemplateId)?.category
    if (category) changes.catatoryId = category.id
    if (space && changes.spaceImag === recordOf(space.owner, space).defaultSpaceImg) changes.spaceImag = ''
    return changes
  }

  api.get(PET_SPACE.PAGE, ({ user, input }) => {
    const found = homes
      .spacesFor(user.id)
      .filter(
        (one) =>
          input.takes('catatoryId', one.catatoryId) && input.takes('catatoryType', categoryOf(one.catatoryId)?.type),
      )
    const { list, total } = pageOf(found, input)
    return ok({ list: list.map((space) => recordOf(user.id, space)), total })
  })

  api.get(PET_SPACE.GETSHARE, ({ user, input }) => {
    const found = homes
      .spacesOf(user.id)
      .filter(
        (one) => suits(one.catatoryId, input.text('catatoryId')) && input.takes('spaceTemplateId', one.spaceTemplateId),
      )
    return ok(pageOf(found, input).list.map((space) => recordOf(user.id, space)))
  })

  api.get(PET_SPACE.GET_MY_SPACE, ({ user, input }) =>
    ok(pageOf(homes.spacesOf(user.id), input).list.map((space) => recordOf(user.id, space))),
  )

  api.get(PET_SPACE.GET_FOR_BIND, ({ user }) => ok(homes.spacesOf(user.id).map((space) => recordOf(user.id, space))))

  api.get(PET_SPACE.GET, ({ user, input }) =>
    ok({ ...recordOf(user.id, homes.space(user.id, input.text('id'))), ...zoneOfDays() }),
  )

  api.post(PET_SPACE.CREATE, ({ user, input }) => {
    const { name, catatoryId, ...rest } = changesIn(input)
    if (!name) refuse(NOT_POSSIBLE, '空间名称不能为空')
    if (!catatoryId) refuse(NOT_POSSIBLE, '请选择空间类型')
    if (homes.spacesOf(user.id).length >= MOST) refuse(NOT_POSSIBLE, `最多添加${MOST}个空间`)
    const space = all.add({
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
    const space = homes.ownSpace(user.id, input.text('id'))
    all.update(space.id, changesIn(input, space))
    return ok(true)
  })

  api.put(PET_SPACE.UPDATE_CARTOON, ({ user, input }) => {
    const space = homes.ownSpace(user.id, input.text('spaceId'))
    const pet = homes.ownPet(user.id, input.text('petId'))
    if (!pet.cartoonImg) refuse(NOT_POSSIBLE, '该宠物还没有卡通图')
    all.update(space.id, { spaceCartoonImag: pet.cartoonImg })
    return ok(true)
  })

  api.delete(PET_SPACE.DELETE, ({ user, input }) => {
    const space = homes.ownSpace(user.id, input.text('id'))
    homes.removeSpace(space)
    endScenesIn(store, space)
    return ok(true)
  })

  api.post(route(PET_SPACE.FAVORITE), ({ user, input }) => {
    const space = homes.space(user.id, input.text('spaceId'))
    const others = space.favouriteOf.filter((id) => id !== user.id)
    all.update(space.id, { favouriteOf: input.text('isFavorite') === '1' ? [...others, user.id] : others })
    return ok(true)
  })

  api.post(route(PET_SPACE.INVITED_DELETE), ({ user, input }) => {
    const space = homes.space(user.id, input.text('spaceId'))
    if (space.owner === user.id) refuse(NOT_POSSIBLE, '这是您自己的空间')
    homes.leave(user.id, space.id)
    return ok(true)
  })

  api.get(PET.GET_TEMPLATES_BYDEVICE, ({ input }) =>
    ok(templatesFor(productOf(input.text('productId'))?.categories ?? [])),
  )
}

/** Of each kind of reading the one of the first device; while that is away, what it last said: no other stands in. */
function readingsOf(devices: Device[], category: number): SpaceReading[] {
  const found = new Map<string, SpaceReading>()
  for (const device of inOrderFor(category, devices)) {
    const { id: deviceId, state } = device
    const { properties, shown } = productOf(device.productId)!
    const values = valuesOf(device, Date.now())
    for (const [property, unit] of Object.entries(shown)) {
      if (found.has(property)) continue
      const { name: propertyName, valueType } = properties.find((one) => one.id === property)!
      const value = values[property]
      found.set(property, { property, propertyName, value, unit, type: valueType.type, state, deviceId })
    }
  }
  return [...found.values()]
}
