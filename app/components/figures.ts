/** Emoji that have a picture of their own, which looks the same on every phone. `art/pictures.ts` draws them. */
const NAMES: Record<string, string> = {
  '🎨': 'artist-palette',
  '📊': 'bar-chart',
  '📷': 'camera',
  '🐈': 'cat',
  '🐕': 'dog',
  '🦊': 'fox',
  '🐸': 'frog',
  '🌟': 'glowing-star',
  '🐹': 'hamster',
  '🦔': 'hedgehog',
  '💡': 'light-bulb',
  '🦦': 'otter',
  '🦉': 'owl',
  '📄': 'page-facing-up',
  '🐼': 'panda',
  '🦜': 'parrot',
  '🎉': 'party-popper',
  '🐾': 'paw-prints',
  '🐇': 'rabbit',
  '🐢': 'turtle',
}

/** The address of an emoji's picture; undefined where the phone's own has to do. */
export function figureOf(emoji: string): string | undefined {
  const name = NAMES[emoji.replace('\uFE0F', '')]
  return name && `/static/figure/${name}.png`
}
