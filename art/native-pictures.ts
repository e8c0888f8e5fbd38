import type { Picture } from './draw'
import {
  createAppIcon,
  createIconForeground,
  createIconBackground,
  createMonochromeIcon,
  createRoundIcon,
  createSquareIcon,
} from './logo'
import { pictures } from './pictures'

/** Pixels per point on Android screens, by Android's name for the density. */
const DENSITIES = { mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 }

/** Launcher icons by file name: the function that draws the icon, and its width in points. */
const LAUNCHER_ICONS: Record<string, [draw: (size: number) => Picture, points: number]> = {
  ic_launcher: [createAppIcon, 48],
  ic_launcher_round: [createRoundIcon, 48],
  ic_launcher_background: [createIconBackground, 108],
  ic_launcher_foreground: [createIconForeground, 108],
  ic_launcher_monochrome: [createMonochromeIcon, 108],
}

/** Returns the picture that is shown while the app starts. `size` is part of its file name, such as "480x720". */
const getStartPicture = (size: string) => pictures[`bg/app${size}.png`] as Picture

/** Icons and start pictures of the Android app, by their path in the Android project. */
export const androidPictures: Record<string, Picture> = {
  ...Object.fromEntries(
    Object.entries(DENSITIES).flatMap(([density, scale]) =>
      Object.entries(LAUNCHER_ICONS).map(([name, [draw, points]]) => [
        `app/src/main/res/mipmap-${density}/${name}.png`,
        draw(points * scale),
      ]),
    ),
  ),
  'app/src/main/res/drawable-hdpi/start_picture.png': getStartPicture('480x720'),
  'app/src/main/res/drawable-xhdpi/start_picture.png': getStartPicture('720x1242'),
  'app/src/main/res/drawable-xxhdpi/start_picture.png': getStartPicture('1080x1882'),
  /** The icon for app stores. */
  'app/src/main/ic_launcher-playstore.png': createSquareIcon(512),
}

/**
 * Icons and start pictures of the iOS app, by their path in the iOS project. There is only one icon, because iOS scales
 * it itself.
 */
export const iosPictures: Record<string, Picture> = {
  'App/App/Assets.xcassets/AppIcon.appiconset/icon.png': createSquareIcon(1024),
  'App/App/Assets.xcassets/Splash.imageset/1x.png': getStartPicture('480x720'),
  'App/App/Assets.xcassets/Splash.imageset/2x.png': getStartPicture('720x1242'),
  'App/App/Assets.xcassets/Splash.imageset/3x.png': getStartPicture('1080x1882'),
}
