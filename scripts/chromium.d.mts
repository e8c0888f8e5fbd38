export function findChromium(): string | undefined
export function findOrInstallChromium(): Promise<string | undefined>
