/** Resolves when the next frame is on the screen. Use it to show the effect of a tap before starting slow work. */
export const waitForNextFrame = () => new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
