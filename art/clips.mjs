/**
 * Creates the sample videos in `public/sample-clips/` from pictures of the app. The videos are stored in the
 * repository, because not every computer has ffmpeg. After a change here, run `node art/clips.mjs` yourself.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'

const pictureFolder = join(import.meta.dirname, '../public/static/sample')
const outputFolder = join(import.meta.dirname, '../public/sample-clips')
const SECONDS = 8

const PORTRAIT_SIZE = [360, 640]
/**
 * Returns a formula for ffmpeg: an angle that turns `turns` times during the video. `t` is the time in seconds. Whole
 * turns let the video repeat without a jump.
 */
const buildRotationFormula = (turns) => `2*PI*t*${turns}/${SECONDS}`
/**
 * Each video has a file name, width and height, a background picture and moving animals. An animal has a picture, a
 * width and formulas for its x and y. In the formulas `W` and `H` are the size of the video, `w` and `h` that of the
 * animal.
 */
const clips = [
  [
    'tank',
    [640, 360],
    'cover/planted-tank.jpg',
    [
      [
        'pet/angelfish.png',
        120,
        `W/2-w/2+W/3*sin(${buildRotationFormula(1)})`,
        `H/2-h/2+30*sin(${buildRotationFormula(2)})`,
      ],
      [
        'pet/blue-fish.png',
        80,
        `W/2-w/2-W/3*sin(${buildRotationFormula(1)}+1)`,
        `H/3-h/2+20*cos(${buildRotationFormula(3)})`,
      ],
    ],
  ],
  [
    'fish',
    PORTRAIT_SIZE,
    'cover/tank.jpg',
    [
      [
        'pet/pufferfish.png',
        130,
        `W/2-w/2+W/4*sin(${buildRotationFormula(1)})`,
        `H/2-h/2+60*sin(${buildRotationFormula(2)})`,
      ],
    ],
  ],
  [
    'cat',
    PORTRAIT_SIZE,
    'cover/cat-corner.jpg',
    [
      [
        'pet/cat.png',
        190,
        `W/2-w/2+12*sin(${buildRotationFormula(2)})`,
        `H*0.62-18*abs(sin(${buildRotationFormula(4)}))`,
      ],
    ],
  ],
  [
    'hamster',
    PORTRAIT_SIZE,
    'cover/cage.jpg',
    [
      [
        'pet/hamster.png',
        150,
        `W/2-w/2+W/4*sin(${buildRotationFormula(1)})`,
        `H*0.62-14*abs(sin(${buildRotationFormula(6)}))`,
      ],
    ],
  ],
  [
    'sunflower',
    PORTRAIT_SIZE,
    'cover/balcony.jpg',
    [['plant/sunflower.png', 260, `W/2-w/2+8*sin(${buildRotationFormula(2)})`, 'H-h-40']],
  ],
]

mkdirSync(outputFolder, { recursive: true })
for (const [name, [width, height], background, animals] of clips) {
  // ffmpeg scales the animals, cuts the background to size, and places one animal after the other on it.
  const scaledAnimals = animals.map(([, size], i) => `[${i + 1}]scale=${size}:-1[f${i}]`)
  const placedAnimals = animals.map(([, , x, y], i) => `[s${i}][f${i}]overlay=x='${x}':y='${y}'[s${i + 1}]`)
  const croppedBackground = `[0]scale=${width}:${height}:force_original_aspect_ratio=increase,crop=${width}:${height}[s0]`
  /** Returns the arguments that read a picture as a video without movement. */
  const buildFfmpegInputArguments = (picture) => [
    '-loop',
    '1',
    '-framerate',
    '20',
    '-t',
    String(SECONDS),
    '-i',
    join(pictureFolder, picture),
  ]
  execFileSync('ffmpeg', [
    ...[
      '-y',
      '-loglevel',
      'error',
      ...[background, ...animals.map(([picture]) => picture)].flatMap(buildFfmpegInputArguments),
    ],
    ...[
      '-filter_complex',
      [croppedBackground, ...scaledAnimals, ...placedAnimals].join(';'),
      '-map',
      `[s${animals.length}]`,
    ],
    ...['-c:v', 'libx264', '-crf', '30', '-preset', 'veryslow', '-pix_fmt', 'yuv420p', '-movflags', '+faststart'],
    join(outputFolder, `${name}.mp4`),
  ])
}
