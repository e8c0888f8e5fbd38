const linear = (id: string, direction: string, colours: string[]) => {
  const stops = colours.map((colour, i) => `<stop offset="${i / (colours.length - 1)}" stop-color="${colour}"/>`)
  return { id, markup: `<linearGradient id="${id}" x1="0" y1="0" ${direction}>${stops.join('')}</linearGradient>` }
}
const down = (id: string, ...colours: string[]) => linear(id, 'x2="0" y2="1"', colours)
const across = (id: string, ...colours: string[]) => linear(id, 'x2="1" y2=".35"', colours)

const glow = (id: string, colour: string, strength: number, place = '') => ({
  id,
  markup: `<radialGradient id="${id}" ${place}><stop stop-color="${colour}" stop-opacity="${strength}"/><stop offset="1" stop-color="${colour}" stop-opacity="0"/></radialGradient>`,
})

/** The colours that pictures share, from light to shade. A drawing names them: `url(#sand)`. */
export const palette = [
  down('water', '#8fded6', '#3fa9ab', '#24808a'),
  down('sand', '#ecdcb2', '#cbb37c'),
  down('gravel', '#d9cdb8', '#a89b86'),
  down('soil', '#c9a676', '#a98456'),
  down('terra', '#fff3d6', '#f3dfb0', '#dcc48e'),
  down('bark', '#b98556', '#7c5032'),
  down('leaf', '#5cc06c', '#2f8c4c'),
  down('deepleaf', '#3fa35c', '#1f6e43'),
  down('freshleaf', '#a2e08a', '#52b25c'),
  down('redleaf', '#f39a86', '#b8485a'),
  down('stone', '#a9b4b5', '#6f7d80'),
  down('palestone', '#cdd5d3', '#97a4a3'),
  down('wood', '#c08a5c', '#8a5a38'),
  across('palewood', '#f0d2a8', '#d6a974'),
  down('mist', '#ddf1de', '#eff8ec', '#f6fbf4', '#e6f5e4'),
  down('rope', '#ecd2a8', '#cda877'),
  down('cushion', '#ffc9a3', '#f08f74'),
  down('sofa', '#9fd6c4', '#5ea793'),
  down('sofaseat', '#b9e4d5', '#7cc0ad'),
  down('bedding', '#f6e2b8', '#dcb980'),
  down('sky', '#bfe8f7', '#e6f7ee'),
  down('hill', '#a5dda0', '#6fc07a'),
  down('farhill', '#cdeecb', '#a7dcae'),
  down('grass', '#8fd384', '#4ea55c'),
  down('wall', '#f6efe2', '#ecdfc9'),
  down('mintwall', '#e8f5e6', '#cfe8d2'),
  down('floor', '#e3bf92', '#c99b69'),
  down('pot', '#f0a176', '#cf7048'),
  down('whitepot', '#ffffff', '#d9e3e0'),
  down('brand', '#63c56b', '#24703a'),
  down('paper', '#ffffff', '#dcebdd'),
  across('shell', '#ffffff', '#dfe6ea', '#c3ced6'),
  across('dark', '#5b6b7c', '#2b3746'),
  across('steel', '#c9d3da', '#8d9aa6'),
  down('ember', '#ffb066', '#f2603c'),
  down('beam', '#ffffff66', '#ffffff00'),
  down('warmbeam', '#ffe9a888', '#ffe9a800'),
  glow('shade', '#12352a', 0.34),
  glow('sheen', '#ffffff', 0.32, 'cx=".28" cy=".12" r=".62"'),
  glow('sun', '#fff6cf', 0.95),
  glow('spark', '#ffffff', 0.9),
]
