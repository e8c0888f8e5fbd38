import { expect, test } from 'vitest'
import { BREEDS, portraitOf } from '../../backend/pets/breeds'
import { species } from '.'

test('every breed of the handbook has its portrait', () => {
  const names = Object.values(BREEDS).flatMap((breeds) =>
    breeds
      .trim()
      .split('\n')
      .map((line) => line.split(' | ')[2]!),
  )
  expect(names.filter((name) => !species[portraitOf(name)])).toEqual([])
})
