import type { PetRecord } from '../../app/data/pets/pet'
import { BINDING, CARTOON_STATUS, LIFE, SEX } from '../../app/data/general/codes'
import { PET } from '../../app/services/endpoints/pets'
import {
  type RouteModule,
  type Input,
  MAX_URL_LENGTH,
  MAX_NAME_LENGTH,
  NOT_POSSIBLE,
  ok,
  paginate,
  refuse,
} from '../core/routes'
import { findPetCategory, getPortraitUrl, findBreed } from './categories'
import { DEVICES, createSpaceAccess, type Pet, PETS, SPACES } from '../spaces/space-access'
import { hasFormQuestion, getPetForm } from './pet-forms'

type FormAnswers = Record<string, string>

const MAX_LENGTHS: Record<string, number> = {
  name: MAX_NAME_LENGTH,
  avatar: MAX_URL_LENGTH,
  cartoonImg: MAX_URL_LENGTH,
}

/** Maximum number of pets and plants for a user. Some replies contain all of them. */
const MAX_PETS = 1000

/**
 * Returns what is needed to convert between the answers in the form of a category and the fields of a pet:
 * `hasQuestion` says whether the form contains a question, `unitsPerKilogram` is 1000 if it asks for the weight in
 * grams.
 */
function getPetFormDetails(categoryId: unknown) {
  const hasQuestion = (code: string) => hasFormQuestion(categoryId, code)
  const isInGrams = getPetForm(String(categoryId)).some(
    ({ fieldCode, fieldConfig }) => fieldCode === 'weight' && fieldConfig?.includes('"g"'),
  )
  return { hasQuestion, unitsPerKilogram: isInGrams ? 1000 : 1 }
}

/**
 * Converts answers to the fields of the pet record. A field that the form asks for is removed if its answer is missing,
 * because the user has deleted it.
 */
function toPetFields(answers: FormAnswers, categoryId: unknown): Partial<Pet> {
  const { hasQuestion, unitsPerKilogram } = getPetFormDetails(categoryId)
  const { birthday, sex, weight } = answers
  return {
    fields: answers,
    ...(hasQuestion('birthday') && { birthday: birthday || undefined }),
    ...(hasQuestion('sex') && { sex: sex ? (sex === '母' ? SEX.FEMALE : SEX.MALE) : undefined }),
    ...(hasQuestion('weight') && { weight: Number(weight) / unitsPerKilogram || undefined }),
  }
}

/**
 * Creates answers from the pet record if nobody has filled in the form yet. Otherwise these values would be lost when
 * the form is saved for the first time.
 */
function createFormAnswers({ birthday, sex, weight, catatoryId }: Pet): FormAnswers {
  const { hasQuestion, unitsPerKilogram } = getPetFormDetails(catatoryId)
  return {
    ...(hasQuestion('birthday') && birthday && { birthday }),
    ...(hasQuestion('sex') && sex && { sex: sex === SEX.FEMALE ? '母' : '公' }),
    ...(hasQuestion('weight') && weight && { weight: `${Number((Number(weight) * unitsPerKilogram).toFixed(2))}` }),
  }
}

/** Routes for pets and plants. */
export const pets: RouteModule = ({ api, store, bus }) => {
  const table = store.open(PETS)
  const spaces = store.open(SPACES)
  const devices = store.open(DEVICES)
  const access = createSpaceAccess(store)

  /** Converts a pet to the record that a certain user may see. */
  function toPetRecord(userId: number, { owner, ...pet }: Pet): PetRecord {
    const category = findPetCategory(pet.catatoryId)!
    const space = spaces.get(access.findSpaceId(BINDING.PET, pet.id))
    const visibleBindings = space ? access.getVisibleBindings(userId, space) : []
    return {
      ...pet,
      avatarUrl: getPortraitUrl(pet),
      fields: pet.fields ?? createFormAnswers({ owner, ...pet }),
      sex: hasFormQuestion(pet.catatoryId, 'sex') ? pet.sex : undefined,
      type: category.type,
      catatoryName: category.name,
      varietyName: findBreed(pet.varietyId)?.name,
      spaceId: space?.id ?? null,
      spaceTemplateId: space?.spaceTemplateId,
      deviceIds: visibleBindings
        .filter((binding) => binding.objectType === BINDING.DEVICE)
        .map((binding) => String(binding.objectId)),
      creator: String(owner),
    }
  }

  /** Returns the user's own pets that match the filters of a request, newest first. */
  function searchOwnPets(userId: number, input: Input) {
    return table
      .where('owner', userId)
      .filter(
        (pet) =>
          pet.name.includes(input.text('name')) &&
          input.matchesFilter('type', findPetCategory(pet.catatoryId)?.type) &&
          input.matchesFilter('catatoryId', pet.catatoryId) &&
          input.matchesFilter('varietyId', pet.varietyId) &&
          input.matchesFilter('sex', pet.sex),
      )
      .reverse()
  }

  function readPetChanges(input: Input, pet?: Pet): Partial<Pet> {
    const changes: Record<string, unknown> = {}
    for (const field of ['name', 'birthday', 'avatar', 'feature', 'cartoonImg', 'neuteredDate', 'foodBrand']) {
      if (input.has(field)) changes[field] = input.text(field, MAX_LENGTHS[field])
    }
    for (const field of ['catatoryId', 'varietyId', 'sex', 'weight', 'isCartoon', 'isNeutered']) {
      if (input.has(field)) changes[field] = input.number(field)
    }
    if (input.has('fields')) {
      const categoryId = changes.catatoryId ?? pet?.catatoryId
      const answers = Object.entries(input.objectList('fields')[0] ?? {}).filter(([, answer]) => answer !== null)
      const fields = Object.fromEntries(answers.map(([code, answer]) => [code, String(answer)]))
      Object.assign(changes, toPetFields(fields, categoryId))
    }
    if (changes.name === '') refuse(NOT_POSSIBLE, '昵称不能为空')
    if ('catatoryId' in changes && !findPetCategory(changes.catatoryId as number)) refuse(NOT_POSSIBLE, '没有这个种类')
    return changes
  }

  /**
   * Simulates the time that drawing a cartoon takes. If the backend stops in the meantime, the cartoon is finished
   * after the next start.
   */
  function finishCartoonLater(pet: Pet) {
    const finishCartoon = () => {
      if (table.get(pet.id)?.cartoonStatus !== CARTOON_STATUS.DRAWING) return
      table.update(pet.id, { cartoonStatus: CARTOON_STATUS.DRAWN, cartoonImg: getPortraitUrl(pet) })
    }
    setTimeout(finishCartoon, 6000).unref()
  }
  table.filter((pet) => pet.cartoonStatus === CARTOON_STATUS.DRAWING).forEach(finishCartoonLater)

  api.get(PET.PAGE, ({ user, input }) => {
    const { list, total } = paginate(searchOwnPets(user.id, input), input)
    return ok({ list: list.map((pet) => toPetRecord(user.id, pet)), total })
  })

  api.get(PET.GET, ({ user, input }) => ok(toPetRecord(user.id, access.requirePet(user.id, input.text('id')))))

  api.post(PET.CREATE, ({ user, input }) => {
    const { name, catatoryId, ...rest } = readPetChanges(input)
    if (!name || !catatoryId) refuse(NOT_POSSIBLE, '请填写昵称并选择种类')
    if (table.where('owner', user.id).length >= MAX_PETS) refuse(NOT_POSSIBLE, `最多添加${MAX_PETS}只宠物或植物`)
    const space = input.text('spaceId') && access.requireOwnSpace(user.id, input.text('spaceId'))
    const pet = table.add({
      ...rest,
      name,
      catatoryId,
      owner: user.id,
      cartoonStatus: rest.isCartoon ? CARTOON_STATUS.DRAWING : CARTOON_STATUS.DRAWN,
    })
    if (rest.isCartoon) finishCartoonLater(pet)
    if (space) access.moveToSpace(space.id, BINDING.PET, pet.id)
    return ok(pet.id)
  })

  for (const path of [PET.UPDATE, PET.UPDATE_CARTOON]) {
    api.put(path, ({ user, input }) => {
      const pet = access.requireOwnPet(user.id, input.text('id'))
      const changes = readPetChanges(input, pet)
      // Otherwise the unfinished cartoon would later replace the picture that the owner has chosen.
      if (changes.cartoonImg) changes.cartoonStatus = CARTOON_STATUS.DRAWN
      table.update(pet.id, changes)
      bus.emit('pet-changed', pet.id)
      return ok(true)
    })
  }

  function removePet({ id }: Pet) {
    access.removeFromSpace(BINDING.PET, id)
    table.remove(id)
    bus.emit('pet-removed', id)
  }

  api.delete(PET.DELETE, ({ user, input }) => {
    removePet(access.requireOwnPet(user.id, input.text('id')))
    return ok(true)
  })
  bus.on('account-deleted', (userId) => table.where('owner', userId).forEach(removePet))

  /** Returns pets that are in no space yet. */
  api.get(PET.GET_PET_FORBIND, ({ user, input }) => {
    const petsWithoutSpace = searchOwnPets(user.id, input).filter((pet) => !access.findSpaceId(BINDING.PET, pet.id))
    return ok(paginate(petsWithoutSpace, input).list.map((pet) => toPetRecord(user.id, pet)))
  })

  api.get(PET.HOME_INFO, ({ user }) => {
    const countPets = (type: number) =>
      table.where('owner', user.id).filter((pet) => findPetCategory(pet.catatoryId)?.type === type).length
    return ok({
      devices: devices.where('owner', user.id).length,
      pets: countPets(LIFE.ANIMAL),
      plants: countPets(LIFE.PLANT),
    })
  })
}
