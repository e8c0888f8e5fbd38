import { expect, test } from 'vitest'
import { TransportFailure } from '../../shell/http'
import { createOnce } from './create-once'

/** The backend creates, and the answer may get lost on its way. */
function garden() {
  const made: { id: number; name: string }[] = []
  const plant = (name: string, isHeard: boolean) =>
    createOnce({
      kind: 'test',
      record: { name },
      async create() {
        const id = made.push({ id: made.length + 1, name })
        if (!isHeard) throw new TransportFailure('request:fail timeout')
        return { code: 0, data: id }
      },
      list: async () => ({ code: 0, data: made }),
      isSame: (one) => one.name === name,
    })
  return { made, plant }
}

test('only a record whose answer was lost is looked for; the same one may well be created twice', async () => {
  const { made, plant } = garden()
  await expect(plant('薄荷', false)).rejects.toThrow()
  expect(await plant('薄荷', true)).toMatchObject({ data: 1 })
  expect(made).toHaveLength(1)
  expect(await plant('薄荷', true)).toMatchObject({ data: 2 })
})
