const IS_EMOJI = /^\p{Extended_Pictographic}\uFE0F?$/u

/**
 * Returns the URL of the app's own picture for an emoji, which looks the same on every phone. Returns undefined for
 * other text. The picture may be missing: `art/pictures.ts` lists the emojis that have one.
 */
export const findEmojiPicture = (text: string): string | undefined =>
  IS_EMOJI.test(text) ? `/static/emoji/${text.codePointAt(0)!.toString(16)}.png` : undefined
