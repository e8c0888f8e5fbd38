import { expect, it } from 'vitest'
import { removeCopies, storedCopies } from './stored-copy'

it('keeps a copy for each of the last choices, and none for the next user', () => {
  let day = 1
  const copies = storedCopies('readings', () => `day ${day}`, 2)
  for (day = 1; day <= 3; day++) copies.set(day * 10)
  const known = () => [1, 2, 3].map((one) => ((day = one), copies.get()))
  expect(known()).toEqual([undefined, 20, 30])
  removeCopies()
  expect(known()).toEqual([undefined, undefined, undefined])
})
