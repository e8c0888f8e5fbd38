/** Milliseconds to wait for the previous request. After that, its response has probably been lost. */
const MAX_WAIT = 3000

/**
 * Sends requests with the same key one after the other. On a slow network, an older value could otherwise arrive after a
 * newer one and overwrite it. If several requests are waiting, only the newest is sent, and all callers get its reply.
 */
export function createLatestSender<Reply>() {
  type Send = () => Promise<Reply>
  const running = new Map<string, Promise<Reply>>()
  const pending = new Map<string, { send: Send; reply: Promise<Reply> }>()

  function sendNow(key: string, send: Send): Promise<Reply> {
    const reply = send()
    const done = () => void (running.get(key) === reply && running.delete(key))
    running.set(key, reply)
    reply.then(done, done)
    return reply
  }

  async function sendAfter(key: string, before: Promise<Reply>): Promise<Reply> {
    await Promise.race([before.catch(() => {}), new Promise((resolve) => setTimeout(resolve, MAX_WAIT))])
    const { send } = pending.get(key)!
    pending.delete(key)
    return sendNow(key, send)
  }

  return function sendLatest(key: string, send: Send): Promise<Reply> {
    const next = pending.get(key)
    const before = running.get(key)
    if (next) next.send = send
    else if (before) pending.set(key, { send, reply: sendAfter(key, before) })
    else return sendNow(key, send)
    return pending.get(key)!.reply
  }
}
