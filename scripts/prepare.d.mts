export const root: string
export function runScript(scriptPath: string, ...args: string[]): Promise<void>
export function buildCompleteApp(): Promise<void>
export function buildPackagedApp(outputFolder: string): Promise<void>
