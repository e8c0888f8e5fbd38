import { expect, test } from 'vitest'
import { BREEDS, buildPortraitPath } from '../../backend/pets/breeds'
import { breedPortraits } from '.'

test('there is a portrait for each breed', () => {
  const missing = BREEDS.filter(({ enName }) => !breedPortraits[buildPortraitPath(enName)])
  expect(missing.map(({ name }) => name)).toEqual([])
})
