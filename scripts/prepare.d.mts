export const root: string
export function runScript(scriptPath: string, ...args: string[]): Promise<void>
export function buildAppWithAllPictures(): Promise<void>
export function buildPackagedApp(outputFolder: string): Promise<void>
