export const root: string
export function run(command: string, ...args: string[]): void
export function install(): void
export function build(): void
