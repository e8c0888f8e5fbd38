import { expect, test } from 'vitest'
import type { PetRecord } from '../../../data/pets/pet'
import { isChanged, noChanges, takeOver } from './pet-changes'

const record = (changes: Partial<PetRecord>) =>
  ({ name: '年糕', catatoryId: 5, varietyId: 501, ...changes }) as PetRecord

test('a newer record changes what the user has left alone, and nothing else', () => {
  const pet = noChanges()
  takeOver(pet, record({}))
  expect(isChanged(pet)).toBe(false)

  pet.name = '奶酪'
  takeOver(pet, record({ name: '年年', feature: '橘猫' }))
  expect(pet).toMatchObject({ name: '奶酪', feature: '橘猫' })
  expect(isChanged(pet)).toBe(true)
  takeOver(pet, record({ name: '奶酪' }))
  expect(isChanged(pet)).toBe(false)
})
