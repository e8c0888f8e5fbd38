/**
 * Draws the sample clips in `public/sample-clips/` from the app's own pictures. They are kept in the repository, since
 * not every machine has ffmpeg: run `node art/clips.mjs` by hand after changing something here.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'

const pictures = join(import.meta.dirname, '../public/static/sample')
const out = join(import.meta.dirname, '../public/sample-clips')
const SECONDS = 8

/** File, size, scene, and the figures in it: picture, size, and the place over time as x and y. */
const tall = [360, 640]
const turn = (share) => `2*PI*t*${share}/${SECONDS}`
const clips = [
  [
    'tank',
    [640, 360],
    'cover/planted-tank.jpg',
    [
      ['pet/angelfish.png', 120, `W/2-w/2+W/3*sin(${turn(1)})`, `H/2-h/2+30*sin(${turn(2)})`],
      ['pet/blue-fish.png', 80, `W/2-w/2-W/3*sin(${turn(1)}+1)`, `H/3-h/2+20*cos(${turn(3)})`],
    ],
  ],
  [
    'fish',
    tall,
    'cover/tank.jpg',
    [['pet/pufferfish.png', 130, `W/2-w/2+W/4*sin(${turn(1)})`, `H/2-h/2+60*sin(${turn(2)})`]],
  ],
  [
    'cat',
    tall,
    'cover/cat-corner.jpg',
    [['pet/cat.png', 190, `W/2-w/2+12*sin(${turn(2)})`, `H*0.62-18*abs(sin(${turn(4)}))`]],
  ],
  [
    'hamster',
    tall,
    'cover/cage.jpg',
    [['pet/hamster.png', 150, `W/2-w/2+W/4*sin(${turn(1)})`, `H*0.62-14*abs(sin(${turn(6)}))`]],
  ],
  ['sunflower', tall, 'cover/balcony.jpg', [['plant/sunflower.png', 260, `W/2-w/2+8*sin(${turn(2)})`, 'H-h-40']]],
]

mkdirSync(out, { recursive: true })
for (const [name, [width, height], scene, figures] of clips) {
  const drawn = figures.map(([, size], i) => `[${i + 1}]scale=${size}:-1[f${i}]`)
  const placed = figures.map(([, , x, y], i) => `[s${i}][f${i}]overlay=x='${x}':y='${y}'[s${i + 1}]`)
  const fill = `[0]scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}[s0]`
  const still = (picture) => ['-loop', '1', '-framerate', '20', '-t', String(SECONDS), '-i', join(pictures, picture)]
  execFileSync('ffmpeg', [
    ...['-y', '-loglevel', 'error', ...[scene, ...figures.map(([picture]) => picture)].flatMap(still)],
    ...['-filter_complex', [fill, ...drawn, ...placed].join(';'), '-map', `[s${figures.length}]`],
    ...['-c:v', 'libx264', '-crf', '30', '-preset', 'veryslow', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'],
    join(out, `${name}.mp4`),
  ])
}
