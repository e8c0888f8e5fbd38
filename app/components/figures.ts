const IS_EMOJI = /^\p{Extended_Pictographic}\uFE0F?$/u

/**
 * The address of the picture that stands for an emoji, the same on every phone; undefined for any other text. For some
 * there is none yet: `art/pictures.ts` has the list.
 */
export const figureOf = (text: string): string | undefined =>
  IS_EMOJI.test(text) ? `/static/emoji/${text.codePointAt(0)!.toString(16)}.png` : undefined
