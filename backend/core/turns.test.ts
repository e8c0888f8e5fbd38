import { expect, test } from 'vitest'
import { createTurns } from './turns'

test('two pieces of work at a time; whoever wants one waits for one of each who wants many; a failure holds up nobody', async () => {
  const inTurn = createTurns(2)
  const order: string[] = []
  let [underWay, most] = [0, 0]
  const want = (caller: string, count: number) =>
    Array.from({ length: count }, () =>
      inTurn(caller, async () => {
        order.push(caller)
        most = Math.max(most, ++underWay)
        await new Promise((resolve) => setTimeout(resolve, 5))
        underWay--
        if (caller === 'b') throw new Error('no picture')
      }),
    )
  await Promise.allSettled([...want('a', 6), ...want('b', 3), ...want('c', 1)])
  expect([order.join(''), most]).toEqual(['aaabcababa', 2])
})
