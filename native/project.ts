import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import type { Picture } from '../art/draw'
import { androidPictures, iosPictures } from '../art/packages'
import { render } from '../art/render'
import { buildForPhones } from '../scripts/prepare.mjs'
import { androidFiles } from './android'
import { frame } from './frame'
import { iosFiles } from './ios'
import { type Choices, packaging } from './settings'

const here = import.meta.dirname

interface Project {
  files: Record<string, string>
  pictures: Record<string, Picture>
  /** What the tool puts into a new project and this one does without: its own pictures and tests. */
  unwanted: string[]
}

const projects = {
  android: (): Project => ({
    files: androidFiles,
    pictures: androidPictures,
    unwanted: ['app/src/main/res', 'app/src/test', 'app/src/androidTest'],
  }),
  ios: (choices: Choices): Project => ({
    files: iosFiles(choices),
    pictures: iosPictures,
    unwanted: ['App/App/Assets.xcassets'],
  }),
}

export type Platform = keyof typeof projects

/** A file that stays as it was is no reason to build the project anew. */
function write(path: string, content: string | Uint8Array) {
  if (existsSync(path) && readFileSync(path).equals(Buffer.from(content))) return
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

/** Without the see-through layer where nothing is seen through: a store refuses icons that have one. */
async function png(picture: Picture) {
  const image = sharp(await render('picture.svg', picture))
  const { isOpaque } = await image.stats()
  return (isOpaque ? image.removeAlpha() : image).png().toBuffer()
}

function tool(...command: string[]) {
  const { status } = spawnSync(process.execPath, ['node_modules/@capacitor/cli/bin/capacitor', ...command], {
    cwd: here,
    stdio: 'inherit',
    // It asks nothing and reports nothing. Before it has made an iOS project it also looks for CocoaPods, which that
    // project does without.
    env: { ...process.env, CI: 'true', CAPACITOR_COCOAPODS_PATH: process.execPath },
  })
  if (status !== 0) process.exit(status ?? 1)
}

/** What can stand only in Xcode's own file. */
function tellXcode(path: string, { appleTeam }: Choices) {
  const { project } = createRequire(import.meta.url)('xcode')
  const xcode = project(path).parseSync()
  const settings = {
    PRODUCT_BUNDLE_IDENTIFIER: packaging.id,
    CODE_SIGN_ENTITLEMENTS: 'App/App.entitlements',
    // The browser of an older system cannot draw the pages.
    IPHONEOS_DEPLOYMENT_TARGET: '16.4',
    // One that was chosen in Xcode stays.
    ...(appleTeam && { DEVELOPMENT_TEAM: appleTeam }),
  }
  for (const [name, value] of Object.entries(settings)) xcode.updateBuildProperty(name, value, null, 'App')
  // Null when the project has it.
  const privacy = xcode.addFile('PrivacyInfo.xcprivacy', xcode.findPBXGroupKey({ path: 'App' }), {
    lastKnownFileType: 'text.xml',
  })
  if (privacy) {
    privacy.uuid = xcode.generateUuid()
    xcode.addToPbxBuildFileSection(privacy)
    xcode.addToPbxResourcesBuildPhase(privacy)
    const entry = xcode.pbxFileReferenceSection()[privacy.fileRef]
    for (const name of Object.keys(entry)) if (entry[name] === undefined) delete entry[name]
  }
  write(path, xcode.writeSync())
}

export async function makeProject(platform: Platform, choices: Choices) {
  const folder = join(here, platform)
  const { files, pictures, unwanted } = projects[platform](choices)

  write(join(here, 'capacitor.config.json'), JSON.stringify(frame, null, 2))
  if (!existsSync(folder)) {
    // With a built app there, it would go on with CocoaPods.
    rmSync(join(here, frame.webDir), { recursive: true, force: true })
    tool('add', platform, ...(platform === 'ios' ? ['--packagemanager', 'SPM'] : []))
    for (const name of unwanted) rmSync(join(folder, name), { recursive: true })
  }
  await buildForPhones(`native/${frame.webDir}`)
  tool('sync', platform)

  for (const [name, content] of Object.entries(files)) write(join(folder, name), content)
  await Promise.all(
    Object.entries(pictures).map(async ([name, picture]) => write(join(folder, name), await png(picture))),
  )
  if (platform === 'ios') tellXcode(join(folder, 'App/App.xcodeproj/project.pbxproj'), choices)
  console.log(`
  npx cap run ${platform} puts the app on the connected phone, npx cap open ${platform} opens the project.
  It calls ${choices.serviceHost}
`)
}
