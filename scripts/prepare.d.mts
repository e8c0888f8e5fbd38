export const root: string
export function run(command: string, ...args: string[]): Promise<void>
export function buildAll(): Promise<void>
export function buildForPhones(folder: string): Promise<void>
