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
    const [caller, [begin, ...others]] = next
    waiting.delete(caller)
    if (others.length) waiting.set(caller, others)
    begin!()
  }

  return async function inTurn<T>(caller: string, work: () => Promise<T>): Promise<T> {
    if (underWay < atOnce) underWay++
    else await new Promise<void>((begin) => void waiting.set(caller, [...(waiting.get(caller) ?? []), begin]))
    try {
      return await work()
    } finally {
      beginNext()
    }
  }
}
