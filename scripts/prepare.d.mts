export const root: string
export function run(command: string, ...args: string[]): void
export function install(options?: { tools?: boolean }): void
export function build(...options: '--all'[]): void
export function buildForPhones(folder: string): void
