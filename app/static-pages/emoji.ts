const CHARACTER = /(\p{Extended_Pictographic}\uFE0F?)/u

function pictureOf(character: string) {
  const picture = new Image()
  picture.className = 'emoji'
  picture.alt = character
  picture.src = `emoji/${character.codePointAt(0)!.toString(16)}.png`
  return picture
}

/** Draws the pictures that stand in a text in the app's own manner, also where the browser has no such characters. */
export function drawEmoji(element: Element): void {
  const texts: Text[] = []
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const text of texts) {
    const pieces = text.data.split(CHARACTER)
    if (pieces.length > 1) text.replaceWith(...pieces.map((piece, place) => (place % 2 ? pictureOf(piece) : piece)))
  }
}
