import { expect, test } from 'vitest'
import { BREEDS, portraitOf } from '../../backend/pets/breeds'
import { species } from '.'

test('every breed of the handbook has its portrait', () => {
  const missing = BREEDS.filter(({ enName }) => !species[portraitOf(enName)])
  expect(missing.map(({ name }) => name)).toEqual([])
})
