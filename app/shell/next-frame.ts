/** Resolves once the next frame is on screen: for what may come after the one that answers a tap. */
export const nextFrame = () => new Promise<void>((drawn) => requestAnimationFrame(() => setTimeout(drawn)))
