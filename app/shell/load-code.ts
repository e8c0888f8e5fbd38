import { canStartAnew, startAnew, startNewerVersion } from './offline'
import { windowStorage } from './storage'

export type Load<Code> = () => Promise<Code>

/** Awaited by callers that are not to go on: the app is about to start anew. */
const never = new Promise<never>(() => {})

/**
 * True when the code does not come although the backend answers. Firefox never asks again for what has failed once: only
 * a new start brings it.
 */
const isStuck = async (load: Load<unknown>): Promise<boolean> =>
  (await canStartAnew()) &&
  load().then(
    () => false,
    () => true,
  )

/**
 * Loads code that no tap has asked for, and rejects when it cannot be had. Where only a new start brings it, and the
 * user loses nothing by that, the app starts anew: once, until the code has come.
 */
export async function loadUnbidden<Code>(load: Load<Code>, mayStartAnew = () => true): Promise<Code> {
  // The text of the function names the files that it needs.
  const restarted = `restarted_for ${load}`
  try {
    const code = await load()
    windowStorage.remove(restarted)
    return code
  } catch (error) {
    if (!mayStartAnew() || windowStorage.get(restarted)) throw error
    if (!(await isStuck(load))) return load()
    // Without this note it would start anew for ever.
    if (!windowStorage.trySet(restarted, true)) throw error
    startAnew()
    return never
  }
}

const failed = new WeakSet<Load<unknown>>()

/** Loads code that the user waits for, and rejects when it cannot be had. Whoever asks again for the same gets it. */
export async function loadCode<Code>(load: Load<Code>): Promise<Code> {
  try {
    return await load()
  } catch (error) {
    if (await startNewerVersion()) return never
    if (!failed.has(load)) {
      failed.add(load)
      throw error
    }
    if (!(await isStuck(load))) return load()
    startAnew()
    return never
  }
}
