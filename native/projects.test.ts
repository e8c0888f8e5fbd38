/*
 * Checks the generated texts of both native projects without building them. The XML is parsed and
 * property lists are turned back into plain values, so the checks don't depend on indentation.
 * Expected values come from the app's own settings, which ties the native projects to them.
 * `DOMParser` belongs to browsers, so the test environment has to provide it.
 */
import { expect, test } from 'vitest'
import { settings } from '../app/settings'
import { androidPictures, iosPictures } from '../art/native-pictures'
import { androidFiles } from './android'
import { buildIosFiles } from './ios'

/** Parses an XML text and returns its root element. */
const parseXml = (text: string) => {
  const xmlDocument = new DOMParser().parseFromString(text, 'application/xml')
  // `DOMParser` doesn't throw on malformed XML but returns a document with a `parsererror`
  // element. Comparing its text makes the parser's message appear in the failed test.
  expect(xmlDocument.querySelector('parsererror')?.textContent).toBeUndefined()
  return xmlDocument.documentElement
}

/** Converts an XML element of a property list into a value. */
const toValue = (element: Element): unknown => {
  const children = [...element.children]
  if (element.tagName === 'array') return children.map(toValue)
  // Keys and values alternate in a dict, so each element with an odd index is a value and the one
  // before it is its key. The children key a, string x, key b, true give `{ a: 'x', b: true }`.
  if (element.tagName === 'dict')
    return Object.fromEntries(
      children.flatMap((part, index) => (index % 2 ? [[children[index - 1]!.textContent, toValue(part)]] : [])),
    )
  return element.tagName === 'string' ? element.textContent : element.tagName === 'true'
}
const readPlist = (text: string) => toValue(parseXml(text).firstElementChild!) as Record<string, unknown>

const MAIN_FOLDER = 'app/src/main'
const getAndroidAttribute = (element: Element, name: string) =>
  element.getAttributeNS('http://schemas.android.com/apk/res/android', name)

test('every resource that a file of the Android project uses exists', () => {
  // Turns `app/src/main/res/mipmap-anydpi-v26/ic_launcher.xml` into `mipmap/ic_launcher`, the form
  // used in references. Paths outside `res` give undefined, which matches no reference.
  const resourceFiles = Object.keys({ ...androidFiles, ...androidPictures }).map((path) =>
    path
      .match(/\/res\/([a-z]+)[^/]*\/(\w+)\.\w+$/)
      ?.slice(1)
      .join('/'),
  )
  const xmlFiles = Object.entries(androidFiles).filter(([path]) => path.endsWith('.xml'))
  const resourceValues = xmlFiles
    .filter(([path]) => path.includes('/values/'))
    .flatMap(([, text]) =>
      [...parseXml(text).children].map((element) => `${element.tagName}/${element.getAttribute('name')}`),
    )
  // Finds references in attributes and in the text of elements. `parseXml` is called only for its
  // check that the file is well-formed.
  const usedResources = xmlFiles.flatMap(([, text]) => {
    parseXml(text)
    return [...text.matchAll(/[">]@(\w+\/[\w.]+)["<]/g)].map(([, name]) => name)
  })
  // Makes sure that the pattern finds references at all. With an empty list, the next check would
  // pass without testing anything.
  expect(usedResources).toContain('mipmap/ic_launcher')
  expect(usedResources.filter((name) => ![...resourceFiles, ...resourceValues].includes(name))).toEqual([])
})

test('the Android project contains id, version and permissions of the app', () => {
  const manifest = parseXml(androidFiles[`${MAIN_FOLDER}/AndroidManifest.xml`]!)
  const application = manifest.querySelector('application')!
  expect(getAndroidAttribute(application, 'usesCleartextTraffic')).toBe('false')

  const maxSdkVersions = Object.fromEntries(
    [...manifest.querySelectorAll('uses-permission')].map((element) => [
      getAndroidAttribute(element, 'name')!.replace('android.permission.', ''),
      Number(getAndroidAttribute(element, 'maxSdkVersion') ?? Infinity),
    ]),
  )
  // On every supported version of Android, the app has a permission to find devices, to take photos and to save them.
  expect(maxSdkVersions).toMatchObject({ BLUETOOTH_SCAN: Infinity, BLUETOOTH_CONNECT: Infinity, CAMERA: Infinity })
  // The old permissions end where the new ones begin: BLUETOOTH_SCAN and BLUETOOTH_CONNECT exist
  // since version 31, READ_MEDIA_IMAGES since 33.
  expect(maxSdkVersions).toMatchObject({ BLUETOOTH: 30, READ_MEDIA_IMAGES: Infinity, READ_EXTERNAL_STORAGE: 32 })

  const gradle = androidFiles['app/build.gradle']
  expect(gradle).toContain(`applicationId = '${settings.packageId}'`)
  expect(gradle).toContain(`versionName = '${settings.version}'`)
  // Without the line break, version code 12 would also be found in 123.
  expect(gradle).toContain(`versionCode = ${settings.versionCode}\n`)
})

test('the iOS project contains version and permissions of the app, and the host of the service', () => {
  const files = buildIosFiles({ serviceHost: 'https://pets.example:8443', appleTeam: 'TEAM' })
  const info = readPlist(files['App/App/Info.plist']!)
  expect(info).toMatchObject({
    CFBundleShortVersionString: settings.version,
    CFBundleVersion: String(settings.versionCode),
    NSCameraUsageDescription: '此应用需要使用相机拍摄照片',
    NSAppTransportSecurity: {
      NSAllowsArbitraryLoads: false,
      NSExceptionDomains: { 'pets.example': { NSExceptionAllowsInsecureHTTPLoads: false, NSIncludesSubdomains: true } },
    },
  })
  const entitlements = readPlist(files['App/App/App.entitlements']!)
  expect(entitlements).toEqual({ 'com.apple.developer.associated-domains': ['applinks:pets.example'] })

  // Without a team in Apple's developer program, an app that opens links to the service could not be signed.
  const testFiles = buildIosFiles({ serviceHost: 'http://127.0.0.1:8080', appleTeam: '' })
  expect(readPlist(testFiles['App/App/App.entitlements']!)).toEqual({})
})

test('the lists of the iOS project contain exactly the pictures that are drawn', () => {
  const files = buildIosFiles({ serviceHost: 'https://pets.example', appleTeam: '' })
  // Each file name is resolved against the folder of its list, so `icon.png` becomes
  // `App/App/Assets.xcassets/AppIcon.appiconset/icon.png`.
  const listedPictures = Object.entries(files)
    .filter(([path]) => path.endsWith('/Contents.json'))
    .flatMap(([path, text]) =>
      JSON.parse(text).images.map(({ filename }: { filename: string }) => path.replace('Contents.json', filename)),
    )
  expect(listedPictures.sort()).toEqual(Object.keys(iosPictures).sort())
})
