const modules = new Map<string, unknown>()

/** A native frame, or a simulation of one, offers a module under its name. */
export const provideNativeModule = (name: string, module: unknown): void => void modules.set(name, module)

/** The module of that name, or null where the phone has none. */
export const nativeModule = <T>(name: string): T | null => (modules.get(name) as T | undefined) ?? null
