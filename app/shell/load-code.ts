import { canReloadApp, reloadApp, reloadIfOutdated } from './offline'
import { windowStorage } from './storage'

export type CodeLoader<Code> = () => Promise<Code>

/** Returned before a reload of the app, so that the callers do not continue. */
const neverResolves = new Promise<never>(() => {})

/**
 * Whether the app must be reloaded before this code can be loaded. True if loading fails although the backend can be
 * reached, because Firefox never requests a module again after it has failed once.
 */
const needsAppReload = async (load: CodeLoader<unknown>): Promise<boolean> =>
  (await canReloadApp()) &&
  load().then(
    () => false,
    () => true,
  )

/**
 * Loads code that the user is not waiting for, and rejects if that fails. If only a reload of the app can help, and
 * `mayReloadApp` returns true, the app is reloaded. If loading fails after this reload too, there is no second reload.
 */
export async function loadInBackground<Code>(load: CodeLoader<Code>, mayReloadApp = () => true): Promise<Code> {
  // The source text of `load` contains the names of its files, so it identifies the code.
  const reloadedKey = `restarted_for ${load}`
  try {
    const code = await load()
    windowStorage.remove(reloadedKey)
    return code
  } catch (error) {
    if (!mayReloadApp() || windowStorage.get(reloadedKey)) throw error
    if (!(await needsAppReload(load))) return load()
    // If the reload cannot be remembered, the app might reload again and again.
    if (!windowStorage.trySet(reloadedKey, true)) throw error
    reloadApp()
    return neverResolves
  }
}

const failedLoaders = new WeakSet<CodeLoader<unknown>>()

/**
 * Loads code that the user is waiting for, and rejects if that fails. If it fails again at the next try, although the
 * backend can be reached, the app is reloaded.
 */
export async function loadCode<Code>(load: CodeLoader<Code>): Promise<Code> {
  try {
    return await load()
  } catch (error) {
    if (await reloadIfOutdated()) return neverResolves
    if (!failedLoaders.has(load)) {
      failedLoaders.add(load)
      throw error
    }
    if (!(await needsAppReload(load))) return load()
    reloadApp()
    return neverResolves
  }
}
