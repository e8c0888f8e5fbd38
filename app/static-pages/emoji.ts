const EMOJI = /(\p{Extended_Pictographic}\uFE0F?)/u

function createEmojiImage(character: string) {
  const picture = new Image()
  picture.className = 'emoji'
  picture.alt = character
  picture.src = `emoji/${character.codePointAt(0)!.toString(16)}.png`
  return picture
}

/** Replaces the emoji in an element with pictures of the app, because some browsers have no emoji. */
export function replaceEmojiWithImages(element: Element): void {
  const texts: Text[] = []
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const pieces = text.data.split(EMOJI)
    if (pieces.length > 1)
      text.replaceWith(...pieces.map((piece, index) => (index % 2 ? createEmojiImage(piece) : piece)))
  }
}
