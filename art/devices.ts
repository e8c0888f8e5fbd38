import {
  drawGrassBlade,
  disc,
  drawEmoji,
  group,
  oval,
  createPicture,
  rect,
  drawShadow,
  shape,
  stroke,
  type Picture,
} from './draw'

/** Creates a picture of a device, 400 by 400 pixels. */
const createDevicePicture = (...layers: string[]): Picture => createPicture(400, 400, ...layers)
/** Draws a small round lamp with a glow, centred on `x`, `y`. It shows that a device is switched on. */
const drawStatusLight = (x: number, y: number, color = '#63e08a') =>
  disc(x, y, 14, color, 'opacity=".35"') + disc(x, y, 7, color)
/** Draws a light reflection on a smooth surface. */
const drawReflection = (x: number, y: number, width: number, height: number) =>
  rect(x, y, width, height, '#ffffff', width / 2, 'opacity=".5"')

/** A smart aquarium. This picture is also used where the app means devices in general. */
export const smartTank = createDevicePicture(
  drawShadow(200, 366, 176, 20),
  rect(30, 300, 340, 62, 'url(#dark)', 20),
  rect(36, 76, 328, 238, 'url(#water)', 22),
  shape('M36 262Q120 236 200 254T364 246V292Q364 314 342 314H58Q36 314 36 292Z', 'url(#sand)'),
  shape('M110 76H170L110 300H50Z', 'url(#beam)'),
  drawGrassBlade(74, 276, 130, -10, 'url(#leaf)'),
  drawGrassBlade(98, 280, 84, 18, 'url(#freshleaf)'),
  drawGrassBlade(326, 272, 150, 12, 'url(#deepleaf)'),
  drawGrassBlade(300, 276, 90, -20, 'url(#leaf)'),
  drawEmoji('tropical-fish', 196, 176, 104),
  disc(262, 128, 7, '#ffffff99'),
  disc(276, 104, 5, '#ffffff99'),
  rect(36, 76, 328, 238, 'none', 22, 'stroke="#e9f7f6" stroke-width="8"'),
  rect(22, 44, 356, 42, 'url(#shell)', 20),
  rect(120, 80, 160, 8, '#fff2b8', 4),
  drawStatusLight(332, 331),
  rect(64, 326, 88, 10, '#ffffff33', 5),
)

export const light = createDevicePicture(
  shape('M64 168H336L384 372H16Z', 'url(#warmbeam)'),
  stroke('M110 110V60M290 110V60', '#9aa8b4', 10),
  rect(36, 100, 328, 64, 'url(#shell)', 30),
  rect(60, 150, 280, 20, '#ffe28a', 10),
  ...[90, 134, 178, 222, 266, 310].map((x) => disc(x, 160, 6, '#ffffff')),
  drawStatusLight(326, 124),
  drawReflection(62, 112, 180, 10),
)

export const pump = createDevicePicture(
  drawShadow(200, 350, 140, 20),
  stroke('M256 130V70Q256 44 286 44H340', '#7b8a99', 34),
  stroke('M256 130V70Q256 44 286 44H340', '#aebac4', 14),
  rect(84, 130, 232, 200, 'url(#dark)', 44),
  rect(100, 320, 60, 26, '#2b3746', 10),
  rect(240, 320, 60, 26, '#2b3746', 10),
  disc(180, 230, 64, 'url(#steel)'),
  disc(180, 230, 48, '#37475a'),
  group(
    '',
    ...[0, 60, 120, 180, 240, 300].map((degrees) =>
      shape('M180 230Q196 200 180 186Q164 204 180 230Z', '#7fd0e6', `transform="rotate(${degrees} 180 230)"`),
    ),
  ),
  disc(180, 230, 10, '#e6eef2'),
  drawStatusLight(282, 176),
  drawReflection(112, 146, 120, 9),
)

export const filter = createDevicePicture(
  drawShadow(200, 366, 130, 18),
  stroke('M130 96V44Q130 24 108 24H60M270 96V44Q270 24 292 24H340', '#9fb4bd', 26),
  rect(84, 90, 232, 70, 'url(#dark)', 30),
  rect(96, 146, 208, 214, '#d8f0f2', 34),
  rect(112, 166, 176, 50, 'url(#palestone)', 14),
  rect(112, 224, 176, 54, '#6c7f8c', 14),
  rect(112, 286, 176, 54, '#ffd8a8', 14),
  ...[136, 168, 200, 232, 264].map((x) => disc(x, 313, 11, '#f3b877')),
  ...[136, 168, 200, 232, 264].map((x) => disc(x, 251, 9, '#4d5f6d')),
  rect(96, 146, 208, 214, 'none', 34, 'stroke="#ffffff" stroke-width="8"'),
  drawStatusLight(286, 122),
  drawReflection(106, 102, 110, 9),
)

export const feeder = createDevicePicture(
  drawShadow(200, 366, 150, 20),
  shape('M110 70H290L310 196H90Z', '#dff3e2'),
  shape('M100 130H300L310 196H90Z', '#d39a5c'),
  ...[116, 146, 176, 206, 236, 266, 290].map((x, i) => disc(x, 134 + (i % 2) * 8, 15, i % 2 ? '#c4854a' : '#e0ad72')),
  rect(98, 46, 204, 36, 'url(#brand)', 18),
  rect(78, 184, 244, 158, 'url(#shell)', 40),
  shape('M150 262H250V300Q250 316 234 316H166Q150 316 150 300Z', '#4c5a68'),
  shape('M52 330H348L326 362Q322 368 314 368H86Q78 368 74 362Z', 'url(#whitepot)'),
  oval(200, 330, 148, 16, '#e9f1ee'),
  oval(200, 330, 110, 11, '#d39a5c'),
  drawStatusLight(200, 226),
  drawReflection(104, 198, 60, 9),
)

export const heater = createDevicePicture(
  drawShadow(200, 372, 60, 10),
  stroke('M200 60V16', '#4c5a68', 14),
  rect(150, 44, 100, 84, 'url(#dark)', 26),
  rect(160, 120, 80, 244, '#d8f0f2', 40),
  rect(174, 150, 52, 196, 'url(#ember)', 26),
  ...[176, 206, 236, 266, 296].map((y) => stroke(`M182 ${y}Q200 ${y + 14} 218 ${y}`, '#fff0d0', 6)),
  stroke('M96 180Q72 208 96 236T96 292M304 180Q328 208 304 236T304 292', '#ff9b6a', 14, 'opacity=".7"'),
  drawStatusLight(200, 86, '#ff8a5c'),
  drawReflection(170, 140, 8, 170),
)

export const sensor = createDevicePicture(
  drawShadow(200, 362, 110, 14),
  stroke('M200 240V290', '#4c5a68', 16),
  rect(186, 276, 28, 80, 'url(#steel)', 14),
  rect(92, 50, 216, 204, 'url(#shell)', 56),
  rect(120, 78, 160, 104, '#234a4d', 26),
  shape('M200 92C218 116 228 128 228 144A28 28 0 0 1 172 144C172 128 182 116 200 92Z', '#6fd6ea'),
  stroke('M184 146Q188 158 200 160', '#ffffff', 5, 'opacity=".8"'),
  drawStatusLight(200, 218),
  stroke('M60 110Q40 150 60 190M340 110Q360 150 340 190', '#51b459', 12, 'opacity=".6"'),
)

export const wavemaker = createDevicePicture(
  drawShadow(200, 352, 120, 16),
  rect(276, 110, 52, 170, 'url(#dark)', 22),
  rect(228, 170, 70, 40, '#4c5a68', 14),
  disc(156, 190, 112, 'url(#steel)'),
  disc(156, 190, 92, '#2f3f50'),
  group(
    '',
    ...[0, 90, 180, 270].map((degrees) =>
      shape(
        'M156 190C130 160 136 124 164 108C186 130 182 164 156 190Z',
        '#7fd0e6',
        `transform="rotate(${degrees} 156 190)"`,
      ),
    ),
  ),
  group(
    'opacity=".5"',
    ...[0, 45, 90, 135].map(
      (degrees) => `<path d="M64 190H248" stroke="#c9d3da" stroke-width="6" transform="rotate(${degrees} 156 190)"/>`,
    ),
  ),
  disc(156, 190, 18, '#e6eef2'),
  stroke('M40 330Q70 306 100 330T160 330T220 330T280 330', '#5cc6da', 12),
)

export const camera = createDevicePicture(
  drawShadow(200, 362, 120, 16),
  oval(200, 346, 100, 20, 'url(#steel)'),
  rect(180, 270, 40, 76, 'url(#steel)', 12),
  disc(200, 168, 128, 'url(#shell)'),
  disc(200, 168, 84, 'url(#dark)'),
  disc(200, 168, 50, '#16222e'),
  disc(200, 168, 28, '#3b82a6'),
  disc(184, 150, 14, '#ffffff', 'opacity=".8"'),
  drawStatusLight(200, 270),
)

export const litterBox = createDevicePicture(
  drawShadow(200, 366, 168, 20),
  rect(40, 60, 320, 300, 'url(#shell)', 110),
  rect(40, 270, 320, 92, 'url(#steel)', 34),
  disc(200, 186, 98, '#4c5a68'),
  disc(200, 186, 84, '#33414f'),
  shape('M120 214Q200 190 280 214A84 84 0 0 1 120 214Z', '#ead9b8'),
  drawEmoji('cat-face', 200, 182, 108),
  rect(150, 300, 100, 26, '#2b3746', 13),
  drawStatusLight(172, 313),
  rect(196, 309, 38, 8, '#7ed386', 4),
  drawReflection(96, 92, 70, 10),
)

export const fountain = createDevicePicture(
  drawShadow(200, 366, 150, 20),
  shape('M60 200H340L318 340Q314 364 290 364H110Q86 364 82 340Z', 'url(#shell)'),
  oval(200, 200, 142, 38, '#e9f1f4'),
  oval(200, 204, 122, 29, '#6fcbe0'),
  stroke('M200 200V120Q200 84 168 92Q140 100 138 150V196', '#8fdcee', 16),
  stroke('M200 200V120Q200 84 232 92Q260 100 262 150V196', '#8fdcee', 16),
  oval(200, 204, 26, 8, '#ffffff99'),
  drawStatusLight(200, 300),
)

export const socket = createDevicePicture(
  drawShadow(200, 358, 130, 16),
  rect(70, 60, 260, 290, 'url(#shell)', 64),
  disc(200, 186, 90, '#e6ecef'),
  disc(200, 186, 78, '#ffffff'),
  rect(164, 160, 14, 46, '#4c5a68', 6),
  rect(222, 160, 14, 46, '#4c5a68', 6),
  rect(150, 300, 100, 18, '#dfe6ea', 9),
  drawStatusLight(200, 309),
)
