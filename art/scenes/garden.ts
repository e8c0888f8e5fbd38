import { blade, disc, figure, floating, group, oval, picture, rect, scatter, shade, shape, standing, stroke, tuft, type Picture } from '../draw'

const petal = (x: number, y: number, size: number, turn: number) =>
  shape(`M0 0Q${size} ${-size * 0.9} ${size * 1.7} 0Q${size} ${size * 0.7} 0 0Z`, '#ffc4d6', `transform="translate(${x} ${y}) rotate(${turn})" opacity=".9"`)

const blossoms = (x: number, y: number, width: number, height: number, seed: number) =>
  scatter(30, seed, (r) => {
    const angle = r() * 6.283
    const far = Math.sqrt(r())
    const px = x + Math.cos(angle) * far * width
    const py = y + Math.sin(angle) * far * height
    return disc(px, py, width * (0.16 + r() * 0.12), ['#ffd3e0', '#ffc0d3', '#ffe3eb'][Math.floor(r() * 3)]!)
  })

const cherryTree = (x: number, y: number, size: number) =>
  shade(x, y, size * 0.3, size * 0.05) +
  stroke(`M${x} ${y}C${x + size * 0.02} ${y - size * 0.3} ${x - size * 0.02} ${y - size * 0.4} ${x + size * 0.04} ${y - size * 0.62}`, 'url(#bark)', size * 0.075) +
  stroke(`M${x} ${y - size * 0.34}Q${x - size * 0.2} ${y - size * 0.46} ${x - size * 0.26} ${y - size * 0.62}`, '#8a5a38', size * 0.04) +
  stroke(`M${x} ${y - size * 0.4}Q${x + size * 0.16} ${y - size * 0.5} ${x + size * 0.26} ${y - size * 0.64}`, '#8a5a38', size * 0.035) +
  blossoms(x - size * 0.26, y - size * 0.7, size * 0.22, size * 0.14, 9) +
  blossoms(x + size * 0.28, y - size * 0.72, size * 0.22, size * 0.15, 31) +
  blossoms(x, y - size * 0.86, size * 0.3, size * 0.17, 57) +
  scatter(9, 77, (r) => figure('cherry-blossom', Math.round(x + (r() - 0.5) * size * 0.8), Math.round(y - size * (0.64 + r() * 0.32)), Math.round(size * 0.09), { turn: Math.round(r() * 90) }))

const cloud = (x: number, y: number, size: number, opacity = 0.8) =>
  group(`opacity="${opacity}"`, oval(x, y, size, size * 0.26, '#fff'), disc(x - size * 0.3, y - size * 0.14, size * 0.3, '#fff'), disc(x + size * 0.2, y - size * 0.22, size * 0.4, '#fff'))

const flowers = (left: number, right: number, top: number, bottom: number, count: number, seed: number) =>
  scatter(count, seed, (r) => {
    const x = left + r() * (right - left)
    const y = top + r() * (bottom - top)
    return stroke(`M${x} ${y}v-16`, '#3fa35c', 4) + disc(x, y - 20, 8, ['#fff', '#ffd65c', '#ffb3c8'][Math.floor(r() * 3)]!) + disc(x, y - 20, 3, '#f2a23c')
  })

/** Hills under a morning sky, wide. */
export const meadow = picture(
  1200,
  690,
  rect(0, 0, 1200, 690, 'url(#sky)'),
  disc(930, 150, 240, 'url(#sun)'),
  cloud(240, 150, 110),
  cloud(620, 90, 70, 0.6),
  shape('M0 430Q260 300 560 400T1200 350V690H0Z', 'url(#farhill)'),
  shape('M0 500Q340 400 700 480T1200 450V690H0Z', 'url(#hill)'),
  cherryTree(170, 560, 440),
  shape('M0 570Q400 500 800 560T1200 540V690H0Z', 'url(#grass)'),
  flowers(20, 1180, 600, 680, 34, 13)
)

/** A spring day over a pond that shows its water: the app's animals and plants in one tall picture. */
export const pond: Picture = picture(
  1080,
  2340,
  rect(0, 0, 1080, 2340, 'url(#sky)'),
  disc(800, 380, 420, 'url(#sun)'),
  cloud(220, 520, 150),
  cloud(880, 700, 110, 0.7),
  shape('M0 1130Q260 940 560 1060T1080 980V1700H0Z', 'url(#farhill)'),
  shape('M0 1260Q340 1120 640 1230T1080 1170V1700H0Z', 'url(#hill)'),
  cherryTree(250, 1390, 1000),
  shape('M0 1400Q420 1290 760 1370T1080 1340V1800H0Z', 'url(#grass)'),
  flowers(30, 1050, 1420, 1500, 30, 21),
  standing('rabbit', 830, 1450, 170, { flip: true }),
  standing('dog', 610, 1500, 270),
  standing('cat', 350, 1510, 240, { flip: true }),
  figure('butterfly', 760, 1130, 90, { turn: 16 }),
  floating('parrot', 560, 930, 150),
  shape('M0 1560Q270 1520 540 1560T1080 1560V2340H0Z', 'url(#water)'),
  stroke('M0 1560Q270 1520 540 1560T1080 1560', '#ffffffaa', 10),
  shape('M120 1556L420 1540L180 2340H-160Z', 'url(#beam)'),
  shape('M640 1570L860 1570L700 2340H360Z', 'url(#beam)'),
  group('opacity=".3"', tuft(240, 2260, 460, ['#1d6f74', '#257f80']), tuft(760, 2260, 420, ['#1d6f74', '#257f80'])),
  shape('M0 2200Q300 2120 620 2190T1080 2150V2340H0Z', 'url(#sand)'),
  shade(330, 2240, 170, 30),
  oval(310, 2200, 110, 56, 'url(#stone)'),
  oval(420, 2220, 66, 34, 'url(#palestone)'),
  tuft(90, 2250, 520),
  tuft(990, 2240, 560),
  blade(870, 2250, 240, -70, 'url(#freshleaf)'),
  oval(850, 1580, 110, 22, 'url(#deepleaf)'),
  oval(980, 1600, 80, 17, 'url(#leaf)'),
  figure('lotus', 850, 1560, 84),
  floating('tropical-fish', 430, 1840, 260),
  floating('blowfish', 760, 1730, 150),
  floating('fish', 700, 2010, 170, { flip: true }),
  floating('turtle', 250, 2030, 170),
  scatter(8, 41, (r, i) => disc(560 + r() * 60, 1960 - i * 46, 5 + r() * 10, '#ffffff66', 'stroke="#ffffffaa" stroke-width="2"')),
  scatter(26, 63, (r) => petal(r() * 1080, 560 + r() * 980, 12 + r() * 8, r() * 360))
)

/** The same morning without a subject: a quiet ground for forms. */
export const quietMorning = picture(
  780,
  1690,
  rect(0, 0, 780, 1690, 'url(#mist)'),
  disc(620, 170, 380, 'url(#sun)'),
  cloud(150, 300, 110, 0.6),
  cloud(650, 470, 80, 0.45),
  shape('M0 1420Q200 1320 420 1400T780 1340V1690H0Z', '#d3efd3'),
  shape('M0 1500Q260 1420 500 1490T780 1460V1690H0Z', '#bce5bf'),
  shape('M0 1590Q300 1530 560 1580T780 1560V1690H0Z', '#a0d8a6'),
  group('opacity=".75"', tuft(40, 1700, 250), tuft(746, 1700, 300)),
  flowers(120, 660, 1630, 1680, 16, 5)
)
