/** Pieces of work with pictures at a time. More would keep the few threads that also read every file. */
const AT_ONCE = 2

let underWay = 0
/** What waits, by who has asked for it. */
const waiting = new Map<string, (() => void)[]>()

/** From each caller one piece in turn: whoever wants a thousand pictures waits for them, and nobody else does. */
function beginNext() {
  const [next] = waiting
  if (!next) return void underWay--
  const [caller, [begin, ...others]] = next
  waiting.delete(caller)
  if (others.length) waiting.set(caller, others)
  begin!()
}

/** Reads or draws pictures as soon as it is the caller's turn. */
export async function inTurn<T>(caller: string, work: () => Promise<T>): Promise<T> {
  if (underWay < AT_ONCE) underWay++
  else await new Promise<void>((begin) => void waiting.set(caller, [...(waiting.get(caller) ?? []), begin]))
  try {
    return await work()
  } finally {
    beginNext()
  }
}
