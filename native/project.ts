import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import type { Picture } from '../art/draw'
import { androidPictures, iosPictures } from '../art/native-pictures'
import { renderPicture } from '../art/render'
import { buildPackagedApp } from '../scripts/prepare.mjs'
import { androidFiles } from './android'
import { capacitorConfig } from './capacitor-config'
import { buildIosFiles } from './ios'
import { type BuildOptions, appInfo } from './settings'

const nativeFolder = import.meta.dirname

interface Project {
  files: Record<string, string>
  pictures: Record<string, Picture>
  /** Folders with example pictures and tests, which Capacitor adds to a new project. They are deleted. */
  unwantedFolders: string[]
}

export type Platform = 'android' | 'ios'

const getProject = (platform: Platform, options: BuildOptions): Project =>
  platform === 'android'
    ? {
        files: androidFiles,
        pictures: androidPictures,
        unwantedFolders: ['app/src/main/res', 'app/src/test', 'app/src/androidTest'],
      }
    : { files: buildIosFiles(options), pictures: iosPictures, unwantedFolders: ['App/App/Assets.xcassets'] }

/** Writes a file only if its content has changed. Otherwise Android Studio or Xcode would build more than necessary. */
function writeFileIfChanged(path: string, content: string | Uint8Array) {
  if (existsSync(path) && readFileSync(path).equals(Buffer.from(content))) return
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

/** Draws a picture as PNG. Opaque pictures get no alpha channel, because Apple's app store refuses icons with one. */
async function renderPng(picture: Picture) {
  const image = sharp(await renderPicture('picture.svg', picture))
  const { isOpaque } = await image.stats()
  return (isOpaque ? image.removeAlpha() : image).png().toBuffer()
}

/** Runs a command of Capacitor. If it fails, this process exits too. */
function runCapacitor(...command: string[]) {
  const { status } = spawnSync(process.execPath, ['node_modules/@capacitor/cli/bin/capacitor', ...command], {
    cwd: nativeFolder,
    stdio: 'inherit',
    // With CI, Capacitor asks no questions and sends no usage data. It refuses to create an iOS project without
    // CocoaPods, although the project doesn't need it, so it gets the path of another program.
    env: { ...process.env, CI: 'true', CAPACITOR_COCOAPODS_PATH: process.execPath },
  })
  if (status !== 0) process.exit(status ?? 1)
}

/** Writes the settings that only Xcode's project file can contain, and adds the privacy manifest to the project. */
function updateXcodeProject(path: string, { appleTeam }: BuildOptions) {
  const { project } = createRequire(import.meta.url)('xcode')
  const xcodeProject = project(path).parseSync()
  const settings = {
    PRODUCT_BUNDLE_IDENTIFIER: appInfo.id,
    CODE_SIGN_ENTITLEMENTS: 'App/App.entitlements',
    // The browser of older iOS versions can't draw the app's pages.
    IPHONEOS_DEPLOYMENT_TARGET: '16.4',
    // If the build options contain no team, the project keeps the one that was chosen in Xcode.
    ...(appleTeam && { DEVELOPMENT_TEAM: appleTeam }),
  }
  for (const [name, value] of Object.entries(settings)) xcodeProject.updateBuildProperty(name, value, null, 'App')
  // The result is null if the project already contains the file.
  const privacyFile = xcodeProject.addFile('PrivacyInfo.xcprivacy', xcodeProject.findPBXGroupKey({ path: 'App' }), {
    lastKnownFileType: 'text.xml',
  })
  if (privacyFile) {
    privacyFile.uuid = xcodeProject.generateUuid()
    xcodeProject.addToPbxBuildFileSection(privacyFile)
    xcodeProject.addToPbxResourcesBuildPhase(privacyFile)
    const entry = xcodeProject.pbxFileReferenceSection()[privacyFile.fileRef]
    for (const name of Object.keys(entry)) if (entry[name] === undefined) delete entry[name]
  }
  writeFileIfChanged(path, xcodeProject.writeSync())
}

/** Creates the project for Android Studio or Xcode, or updates it, and adds the built app to it. */
export async function createOrUpdateProject(platform: Platform, options: BuildOptions) {
  const folder = join(nativeFolder, platform)
  const { files, pictures, unwantedFolders } = getProject(platform, options)

  writeFileIfChanged(join(nativeFolder, 'capacitor.config.json'), JSON.stringify(capacitorConfig, null, 2))
  if (!existsSync(folder)) {
    // Capacitor would run CocoaPods if it found a built app here.
    rmSync(join(nativeFolder, capacitorConfig.webDir), { recursive: true, force: true })
    runCapacitor('add', platform, ...(platform === 'ios' ? ['--packagemanager', 'SPM'] : []))
    for (const name of unwantedFolders) rmSync(join(folder, name), { recursive: true })
  }
  await buildPackagedApp(`native/${capacitorConfig.webDir}`)
  runCapacitor('sync', platform)

  for (const [name, content] of Object.entries(files)) writeFileIfChanged(join(folder, name), content)
  await Promise.all(
    Object.entries(pictures).map(async ([name, picture]) =>
      writeFileIfChanged(join(folder, name), await renderPng(picture)),
    ),
  )
  if (platform === 'ios') updateXcodeProject(join(folder, 'App/App.xcodeproj/project.pbxproj'), options)
  console.log(`
  To run the app on the connected phone:  npx cap run ${platform}
  To open the project:                    npx cap open ${platform}
  The app uses the backend at ${options.serviceHost}
`)
}
