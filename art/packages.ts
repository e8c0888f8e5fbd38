import type { Picture } from './draw'
import { appIcon, iconFigure, iconGround, iconShape, roundIcon, squareIcon } from './logo'
import { pictures } from './pictures'

/** Pixels to a point on Android's screens, by the name that stands for it there. */
const DENSITIES = { mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 }

/** The icon in a launcher, by its name: how it is drawn and how many points its side has. */
const LAUNCHER_ICONS: Record<string, [draw: (size: number) => Picture, points: number]> = {
  ic_launcher: [appIcon, 48],
  ic_launcher_round: [roundIcon, 48],
  ic_launcher_background: [iconGround, 108],
  ic_launcher_foreground: [iconFigure, 108],
  ic_launcher_monochrome: [iconShape, 108],
}

const startPicture = (size: string) => pictures[`bg/app${size}.png`] as Picture

/** Icons and start screens of the packages for phones, by their place in the Android project. */
export const androidPictures: Record<string, Picture> = {
  ...Object.fromEntries(
    Object.entries(DENSITIES).flatMap(([density, scale]) =>
      Object.entries(LAUNCHER_ICONS).map(([name, [draw, points]]) => [
        `app/src/main/res/mipmap-${density}/${name}.png`,
        draw(points * scale),
      ]),
    ),
  ),
  'app/src/main/res/drawable-hdpi/start_picture.png': startPicture('480x720'),
  'app/src/main/res/drawable-xhdpi/start_picture.png': startPicture('720x1242'),
  'app/src/main/res/drawable-xxhdpi/start_picture.png': startPicture('1080x1882'),
  /** For the page in a store. */
  'app/src/main/ic_launcher-playstore.png': squareIcon(512),
}

/** The same for the iOS project, where the system draws the smaller icons from the large one. */
export const iosPictures: Record<string, Picture> = {
  'App/App/Assets.xcassets/AppIcon.appiconset/icon.png': squareIcon(1024),
  'App/App/Assets.xcassets/Splash.imageset/1x.png': startPicture('480x720'),
  'App/App/Assets.xcassets/Splash.imageset/2x.png': startPicture('720x1242'),
  'App/App/Assets.xcassets/Splash.imageset/3x.png': startPicture('1080x1882'),
}
