import { expect, test } from 'vitest'
import { createFairQueue } from './fair-queue'

test('runs two jobs at a time and one of each client in turn, also after a failure', async () => {
  const inTurn = createFairQueue(2)
  const order: string[] = []
  let [runningCount, maxRunning] = [0, 0]
  const addJobs = (caller: string, count: number) =>
    Array.from({ length: count }, () =>
      inTurn(caller, async () => {
        order.push(caller)
        maxRunning = Math.max(maxRunning, ++runningCount)
        await new Promise((resolve) => setTimeout(resolve, 5))
        runningCount--
        if (caller === 'b') throw new Error('no picture')
      }),
    )
  await Promise.allSettled([...addJobs('a', 6), ...addJobs('b', 3), ...addJobs('c', 1)])
  expect([order.join(''), maxRunning]).toEqual(['aaabcababa', 2])
})
