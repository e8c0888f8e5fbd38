const modules = new Map<string, unknown>()

/** Registers a module that gives access to a part of the phone. It comes from the packaged app or from a test. */
export const registerNativeModule = (name: string, module: unknown): void => void modules.set(name, module)

/** Returns the native module with this name, or null if the phone has none. */
export const findNativeModule = <T>(name: string): T | null => (modules.get(name) as T | undefined) ?? null
