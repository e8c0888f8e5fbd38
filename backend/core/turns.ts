/**
 * Lets `atOnce` pieces of work run at a time, from each caller one in turn: whoever wants a thousand waits for them, and
 * nobody else does.
 */
export function createTurns(atOnce: number) {
  let underWay = 0
  /** What waits, by who has asked for it. */
  const waiting = new Map<string, (() => void)[]>()

  function beginNext() {
    const [next] = waiting
    if (!next) return void underWay--
    const [caller, pieces] = next
    const begin = pieces.shift()!
    waiting.delete(caller)
    if (pieces.length) waiting.set(caller, pieces)
    begin()
  }

  return async function inTurn<T>(caller: string, work: () => Promise<T>): Promise<T> {
    if (underWay < atOnce) underWay++
    else
      await new Promise<void>((begin) => {
        const pieces = waiting.get(caller)
        if (pieces) pieces.push(begin)
        else waiting.set(caller, [begin])
      })
    try {
      return await work()
    } finally {
      beginNext()
    }
  }
}
