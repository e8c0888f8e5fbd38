/** ms; an answer that takes longer may never come. */
const PATIENCE = 3000

/**
 * On a slow network what was sent first can arrive last, and stay. So whatever has the same key waits for the one
 * before it; of several that wait only the newest is sent, and its outcome is that of all.
 */
export function createNewestOnly<Reply>() {
  type Send = () => Promise<Reply>
  const underWay = new Map<string, Promise<Reply>>()
  const waiting = new Map<string, { send: Send; reply: Promise<Reply> }>()

  function start(key: string, send: Send): Promise<Reply> {
    const reply = send()
    const done = () => void (underWay.get(key) === reply && underWay.delete(key))
    underWay.set(key, reply)
    reply.then(done, done)
    return reply
  }

  async function wait(key: string, before: Promise<Reply>): Promise<Reply> {
    await Promise.race([before.catch(() => {}), new Promise((resolve) => setTimeout(resolve, PATIENCE))])
    const { send } = waiting.get(key)!
    waiting.delete(key)
    return start(key, send)
  }

  return function sendNewest(key: string, send: Send): Promise<Reply> {
    const next = waiting.get(key)
    const before = underWay.get(key)
    if (next) next.send = send
    else if (before) waiting.set(key, { send, reply: wait(key, before) })
    else return start(key, send)
    return waiting.get(key)!.reply
  }
}
