import type { PetRecord } from '../../app/data/pets/pet'
import { BINDING, CARTOON, LIFE, SEX } from '../../app/data/general/codes'
import { PET } from '../../app/services/endpoints/pets'
import { type Area, type Input, LONGEST_ADDRESS, LONGEST_NAME, NOT_POSSIBLE, ok, pageOf, refuse } from '../core/area'
import { categoryOf, likenessOf, varietyOf } from './categories'
import { DEVICES, createSpaceAccess, type Pet, PETS, SPACES } from '../spaces/space-access'
import { asksFor, formOf } from './pet-forms'

type Answers = Record<string, string>

const LONGEST: Record<string, number> = { name: LONGEST_NAME, avatar: LONGEST_ADDRESS, cartoonImg: LONGEST_ADDRESS }

/** Of one user: some lists of them go to the phone as a whole. */
const MOST = 1000

/** Which questions of a category's form are about what every pet's record has, and the record's unit in the form's. */
function questionsOf(categoryId: unknown) {
  const asks = (code: string) => asksFor(categoryId, code)
  const isInGrams = formOf(String(categoryId)).some(
    ({ fieldCode, fieldConfig }) => fieldCode === 'weight' && fieldConfig?.includes('"g"'),
  )
  return { asks, unit: isInGrams ? 1000 : 1 }
}

/** What the form asks for, its answers decide alone: one that is missing was taken away. */
function answersIn(fields: Answers, categoryId: unknown): Partial<Pet> {
  const { asks, unit } = questionsOf(categoryId)
  const { birthday, sex, weight } = fields
  return {
    fields,
    ...(asks('birthday') && { birthday: birthday || undefined }),
    ...(asks('sex') && { sex: sex ? (sex === '母' ? SEX.FEMALE : SEX.MALE) : undefined }),
    ...(asks('weight') && { weight: Number(weight) / unit || undefined }),
  }
}

/** The answers of a pet for which nobody has filled in the form yet: else the first to do so would lose what is known. */
function knownAnswers({ birthday, sex, weight, catatoryId }: Pet): Answers {
  const { asks, unit } = questionsOf(catatoryId)
  return {
    ...(asks('birthday') && birthday && { birthday }),
    ...(asks('sex') && sex && { sex: sex === SEX.FEMALE ? '母' : '公' }),
    ...(asks('weight') && weight && { weight: `${Number((Number(weight) * unit).toFixed(2))}` }),
  }
}

/** Animals and plants. */
export const pets: Area = ({ api, store, bus }) => {
  const all = store.open(PETS)
  const spaces = store.open(SPACES)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)

  /** A pet as one user sees it. */
  function recordOf(userId: number, { owner, ...pet }: Pet): PetRecord {
    const category = categoryOf(pet.catatoryId)!
    const space = spaces.get(access.findSpaceId(BINDING.PET, pet.id))
    const neighbours = space ? access.getVisibleBindings(userId, space) : []
    return {
      ...pet,
      avatarUrl: likenessOf(pet),
      fields: pet.fields ?? knownAnswers({ owner, ...pet }),
      sex: asksFor(pet.catatoryId, 'sex') ? pet.sex : undefined,
      type: category.type,
      catatoryName: category.name,
      varietyName: varietyOf(pet.varietyId)?.name,
      spaceId: space?.id ?? null,
      spaceTemplateId: space?.spaceTemplateId,
      deviceIds: neighbours.filter((one) => one.objectType === BINDING.DEVICE).map((one) => String(one.objectId)),
      creator: String(owner),
    }
  }

  /** A user's pets that a call asks for, newest first. */
  function search(userId: number, input: Input) {
    return all
      .where('owner', userId)
      .filter(
        (pet) =>
          pet.name.includes(input.text('name')) &&
          input.takes('type', categoryOf(pet.catatoryId)?.type) &&
          input.takes('catatoryId', pet.catatoryId) &&
          input.takes('varietyId', pet.varietyId) &&
          input.takes('sex', pet.sex),
      )
      .reverse()
  }

  function changesIn(input: Input, known?: Pet): Partial<Pet> {
    const changes: Record<string, unknown> = {}
    for (const field of ['name', 'birthday', 'avatar', 'feature', 'cartoonImg', 'neuteredDate', 'foodBrand']) {
      if (input.has(field)) changes[field] = input.text(field, LONGEST[field])
    }
    for (const field of ['catatoryId', 'varietyId', 'sex', 'weight', 'isCartoon', 'isNeutered']) {
      if (input.has(field)) changes[field] = input.number(field)
    }
    if (input.has('fields')) {
      const categoryId = changes.catatoryId ?? known?.catatoryId
      const answers = Object.entries(input.records('fields')[0] ?? {}).filter(([, answer]) => answer !== null)
      const fields = Object.fromEntries(answers.map(([code, answer]) => [code, String(answer)]))
      Object.assign(changes, answersIn(fields, categoryId))
    }
    if (changes.name === '') refuse(NOT_POSSIBLE, '昵称不能为空')
    if ('catatoryId' in changes && !categoryOf(changes.catatoryId as number)) refuse(NOT_POSSIBLE, '没有这个种类')
    return changes
  }

  /** Takes its time; a pet whose picture was under way when the backend stopped gets it after the next start. */
  function drawCartoon(pet: Pet) {
    const finish = () => {
      if (all.get(pet.id)?.cartoonStatus !== CARTOON.DRAWING) return
      all.update(pet.id, { cartoonStatus: CARTOON.DRAWN, cartoonImg: likenessOf(pet) })
    }
    setTimeout(finish, 6000).unref()
  }
  all.filter((pet) => pet.cartoonStatus === CARTOON.DRAWING).forEach(drawCartoon)

  api.get(PET.PAGE, ({ user, input }) => {
    const { list, total } = pageOf(search(user.id, input), input)
    return ok({ list: list.map((pet) => recordOf(user.id, pet)), total })
  })

  api.get(PET.GET, ({ user, input }) => ok(recordOf(user.id, access.requirePet(user.id, input.text('id')))))

  api.post(PET.CREATE, ({ user, input }) => {
    const { name, catatoryId, ...rest } = changesIn(input)
    if (!name || !catatoryId) refuse(NOT_POSSIBLE, '请填写昵称并选择种类')
    if (all.where('owner', user.id).length >= MOST) refuse(NOT_POSSIBLE, `最多添加${MOST}只宠物或植物`)
    const space = input.text('spaceId') && access.requireOwnSpace(user.id, input.text('spaceId'))
    const pet = all.add({
      ...rest,
      name,
      catatoryId,
      owner: user.id,
      cartoonStatus: rest.isCartoon ? CARTOON.DRAWING : CARTOON.DRAWN,
    })
    if (rest.isCartoon) drawCartoon(pet)
    if (space) access.bind(space.id, BINDING.PET, pet.id)
    return ok(pet.id)
  })

  for (const path of [PET.UPDATE, PET.UPDATE_CARTOON]) {
    api.put(path, ({ user, input }) => {
      const pet = access.requireOwnPet(user.id, input.text('id'))
      const changes = changesIn(input, pet)
      // The picture that is still being drawn would replace the one that the owner has chosen.
      if (changes.cartoonImg) changes.cartoonStatus = CARTOON.DRAWN
      all.update(pet.id, changes)
      bus.emit('pet-changed', pet.id)
      return ok(true)
    })
  }

  function remove({ id }: Pet) {
    access.unbind(BINDING.PET, id)
    all.remove(id)
    bus.emit('pet-removed', id)
  }

  api.delete(PET.DELETE, ({ user, input }) => {
    remove(access.requireOwnPet(user.id, input.text('id')))
    return ok(true)
  })
  bus.on('account-deleted', (userId) => all.where('owner', userId).forEach(remove))

  /** Those who live in no space yet. */
  api.get(PET.GET_PET_FORBIND, ({ user, input }) => {
    const free = search(user.id, input).filter((pet) => !access.findSpaceId(BINDING.PET, pet.id))
    return ok(pageOf(free, input).list.map((pet) => recordOf(user.id, pet)))
  })

  api.get(PET.HOME_INFO, ({ user }) => {
    const count = (type: number) =>
      all.where('owner', user.id).filter((pet) => categoryOf(pet.catatoryId)?.type === type).length
    return ok({ devices: devices.where('owner', user.id).length, pets: count(LIFE.ANIMAL), plants: count(LIFE.PLANT) })
  })
}
