/**
 * Creates a queue that runs at most `maxRunning` jobs at a time and takes one job of each client in turn. A client that
 * adds a thousand jobs has to wait for them, but doesn't delay the others.
 */
export function createFairQueue(maxRunning: number) {
  let runningCount = 0
  /** Callbacks that start the waiting jobs, by client. */
  const waitingByClient = new Map<string, (() => void)[]>()

  function startNextJob() {
    const [next] = waitingByClient
    if (!next) return void runningCount--
    const [clientId, startCallbacks] = next
    const start = startCallbacks.shift()!
    waitingByClient.delete(clientId)
    if (startCallbacks.length) waitingByClient.set(clientId, startCallbacks)
    start()
  }

  return async function runInTurn<T>(clientId: string, work: () => Promise<T>): Promise<T> {
    if (runningCount < maxRunning) runningCount++
    else
      await new Promise<void>((start) => {
        const startCallbacks = waitingByClient.get(clientId)
        if (startCallbacks) startCallbacks.push(start)
        else waitingByClient.set(clientId, [start])
      })
    try {
      return await work()
    } finally {
      startNextJob()
    }
  }
}
