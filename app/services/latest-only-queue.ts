/** Milliseconds to wait for the previous request. After that, its reply has probably been lost. */
const MAX_WAIT = 3000

/**
 * Sends requests with the same key one after the other. On a slow network, an older value could otherwise arrive after
 * a newer one and overwrite it. If several requests are waiting, only the newest is sent, and all callers get its
 * reply.
 */
export function createLatestOnlyQueue<Reply>() {
  type Send = () => Promise<Reply>
  const running = new Map<string, Promise<Reply>>()
  const pending = new Map<string, { send: Send; reply: Promise<Reply> }>()

  function sendNow(key: string, send: Send): Promise<Reply> {
    const reply = send()
    const removeFinishedRequest = () => void (running.get(key) === reply && running.delete(key))
    running.set(key, reply)
    reply.then(removeFinishedRequest, removeFinishedRequest)
    return reply
  }

  async function sendAfterPrevious(key: string, previousReply: Promise<Reply>): Promise<Reply> {
    await Promise.race([previousReply.catch(() => {}), new Promise((resolve) => setTimeout(resolve, MAX_WAIT))])
    const { send } = pending.get(key)!
    pending.delete(key)
    return sendNow(key, send)
  }

  return function sendLatest(key: string, send: Send): Promise<Reply> {
    const waiting = pending.get(key)
    const previousReply = running.get(key)
    if (waiting) waiting.send = send
    else if (previousReply) pending.set(key, { send, reply: sendAfterPrevious(key, previousReply) })
    else return sendNow(key, send)
    return pending.get(key)!.reply
  }
}
