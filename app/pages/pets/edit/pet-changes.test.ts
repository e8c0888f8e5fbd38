import { expect, test } from 'vitest'
import type { PetRecord } from '../../../data/pets/pet'
import { hasPetChanges, createPetChanges, mergeNewestPet } from './pet-changes'

const record = (changes: Partial<PetRecord>) =>
  ({ name: '年糕', catatoryId: 5, varietyId: 501, ...changes }) as PetRecord

test('updates only the fields that the user has not changed', () => {
  const pet = createPetChanges()
  mergeNewestPet(pet, record({}))
  expect(hasPetChanges(pet)).toBe(false)

  pet.name = '奶酪'
  mergeNewestPet(pet, record({ name: '年年', feature: '橘猫' }))
  expect(pet).toMatchObject({ name: '奶酪', feature: '橘猫' })
  expect(hasPetChanges(pet)).toBe(true)
  mergeNewestPet(pet, record({ name: '奶酪' }))
  expect(hasPetChanges(pet)).toBe(false)
})
