/** Creates a gradient that starts at the top left. `directionAttributes` are `x2` and `y2`, where it ends. */
const createLinearGradient = (id: string, directionAttributes: string, colors: string[]) => {
  const stops = colors.map((color, i) => `<stop offset="${i / (colors.length - 1)}" stop-color="${color}"/>`)
  return {
    id,
    markup: `<linearGradient id="${id}" x1="0" y1="0" ${directionAttributes}>${stops.join('')}</linearGradient>`,
  }
}
const createVerticalGradient = (id: string, ...colors: string[]) => createLinearGradient(id, 'x2="0" y2="1"', colors)
const createDiagonalGradient = (id: string, ...colors: string[]) => createLinearGradient(id, 'x2="1" y2=".35"', colors)

/** Creates a round gradient that fades from a colour to transparent. `opacity` is that of the middle. */
const createGlow = (id: string, color: string, opacity: number, attributes = '') => ({
  id,
  markup: `<radialGradient id="${id}" ${attributes}><stop stop-color="${color}" stop-opacity="${opacity}"/><stop offset="1" stop-color="${color}" stop-opacity="0"/></radialGradient>`,
})

/** Gradients that all pictures can use, for example as `fill="url(#sand)"`. `render.ts` adds their markup. */
export const sharedGradients = [
  createVerticalGradient('water', '#8fded6', '#3fa9ab', '#24808a'),
  createVerticalGradient('sand', '#ecdcb2', '#cbb37c'),
  createVerticalGradient('gravel', '#d9cdb8', '#a89b86'),
  createVerticalGradient('soil', '#c9a676', '#a98456'),
  createVerticalGradient('terra', '#fff3d6', '#f3dfb0', '#dcc48e'),
  createVerticalGradient('bark', '#b98556', '#7c5032'),
  createVerticalGradient('leaf', '#5cc06c', '#2f8c4c'),
  createVerticalGradient('deepleaf', '#3fa35c', '#1f6e43'),
  createVerticalGradient('freshleaf', '#a2e08a', '#52b25c'),
  createVerticalGradient('redleaf', '#f39a86', '#b8485a'),
  createVerticalGradient('stone', '#a9b4b5', '#6f7d80'),
  createVerticalGradient('palestone', '#cdd5d3', '#97a4a3'),
  createVerticalGradient('wood', '#c08a5c', '#8a5a38'),
  createDiagonalGradient('palewood', '#f0d2a8', '#d6a974'),
  createVerticalGradient('mist', '#ddf1de', '#eff8ec', '#f6fbf4', '#e6f5e4'),
  createVerticalGradient('rope', '#ecd2a8', '#cda877'),
  createVerticalGradient('cushion', '#ffc9a3', '#f08f74'),
  createVerticalGradient('sofa', '#9fd6c4', '#5ea793'),
  createVerticalGradient('sofaseat', '#b9e4d5', '#7cc0ad'),
  createVerticalGradient('bedding', '#f6e2b8', '#dcb980'),
  createVerticalGradient('sky', '#bfe8f7', '#e6f7ee'),
  createVerticalGradient('hill', '#a5dda0', '#6fc07a'),
  createVerticalGradient('farhill', '#cdeecb', '#a7dcae'),
  createVerticalGradient('grass', '#8fd384', '#4ea55c'),
  createVerticalGradient('wall', '#f6efe2', '#ecdfc9'),
  createVerticalGradient('mintwall', '#e8f5e6', '#cfe8d2'),
  createVerticalGradient('floor', '#e3bf92', '#c99b69'),
  createVerticalGradient('pot', '#f0a176', '#cf7048'),
  createVerticalGradient('whitepot', '#ffffff', '#d9e3e0'),
  createVerticalGradient('brand', '#63c56b', '#24703a'),
  createVerticalGradient('paper', '#ffffff', '#dcebdd'),
  createDiagonalGradient('shell', '#ffffff', '#dfe6ea', '#c3ced6'),
  createDiagonalGradient('dark', '#5b6b7c', '#2b3746'),
  createDiagonalGradient('steel', '#c9d3da', '#8d9aa6'),
  createVerticalGradient('ember', '#ffb066', '#f2603c'),
  createVerticalGradient('beam', '#ffffff66', '#ffffff00'),
  createVerticalGradient('warmbeam', '#ffe9a888', '#ffe9a800'),
  createGlow('shade', '#12352a', 0.34),
  createGlow('sheen', '#ffffff', 0.32, 'cx=".28" cy=".12" r=".62"'),
  createGlow('sun', '#fff6cf', 0.95),
  createGlow('spark', '#ffffff', 0.9),
]
