import { expect, test } from 'vitest'
import { settings } from '../app/settings'
import { androidPictures, iosPictures } from '../art/packages'
import { androidFiles } from './android'
import { iosFiles } from './ios'

const parse = (text: string) => {
  const page = new DOMParser().parseFromString(text, 'application/xml')
  expect(page.querySelector('parsererror')?.textContent).toBeUndefined()
  return page.documentElement
}

/** What a property list says, as Apple's systems read it. */
const valueOf = (element: Element): unknown => {
  const parts = [...element.children]
  if (element.tagName === 'array') return parts.map(valueOf)
  if (element.tagName === 'dict')
    return Object.fromEntries(
      parts.flatMap((part, place) => (place % 2 ? [[parts[place - 1]!.textContent, valueOf(part)]] : [])),
    )
  return element.tagName === 'string' ? element.textContent : element.tagName === 'true'
}
const readPlist = (text: string) => valueOf(parse(text).firstElementChild!) as Record<string, unknown>

const MAIN = 'app/src/main'
const android = (element: Element, name: string) =>
  element.getAttributeNS('http://schemas.android.com/apk/res/android', name)

test('what a file of the Android project names is there', () => {
  const inFolders = Object.keys({ ...androidFiles, ...androidPictures }).map((path) =>
    path
      .match(/\/res\/([a-z]+)[^/]*\/(\w+)\.\w+$/)
      ?.slice(1)
      .join('/'),
  )
  const texts = Object.entries(androidFiles).filter(([path]) => path.endsWith('.xml'))
  const inLists = texts
    .filter(([path]) => path.includes('/values/'))
    .flatMap(([, text]) => [...parse(text).children].map((one) => `${one.tagName}/${one.getAttribute('name')}`))
  const named = texts.flatMap(([, text]) => {
    parse(text)
    return [...text.matchAll(/[">]@(\w+\/[\w.]+)["<]/g)].map(([, name]) => name)
  })
  expect(named).toContain('mipmap/ic_launcher')
  expect(named.filter((name) => ![...inFolders, ...inLists].includes(name))).toEqual([])
})

test('Android learns who the app is and what it may do', () => {
  const manifest = parse(androidFiles[`${MAIN}/AndroidManifest.xml`]!)
  const application = manifest.querySelector('application')!
  expect(android(application, 'usesCleartextTraffic')).toBe('false')

  const upTo = Object.fromEntries(
    [...manifest.querySelectorAll('uses-permission')].map((one) => [
      android(one, 'name')!.replace('android.permission.', ''),
      Number(android(one, 'maxSdkVersion') ?? Infinity),
    ]),
  )
  // Whoever looks for devices, takes a photo or saves one has a permission on every phone that the app runs on.
  expect(upTo).toMatchObject({ BLUETOOTH_SCAN: Infinity, BLUETOOTH_CONNECT: Infinity, CAMERA: Infinity })
  expect(upTo).toMatchObject({ BLUETOOTH: 30, READ_MEDIA_IMAGES: Infinity, READ_EXTERNAL_STORAGE: 32 })

  const gradle = androidFiles['app/build.gradle']
  expect(gradle).toContain(`applicationId = '${settings.packageId}'`)
  expect(gradle).toContain(`versionName = '${settings.version}'`)
  expect(gradle).toContain(`versionCode = ${settings.versionCode}\n`)
})

test('an iPhone learns who the app is, what it may do and which service it calls', () => {
  const files = iosFiles({ serviceHost: 'https://pets.example:8443', appleTeam: 'TEAM' })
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
  const rights = readPlist(files['App/App/App.entitlements']!)
  expect(rights).toEqual({ 'com.apple.developer.associated-domains': ['applinks:pets.example'] })

  // Without a team in Apple's programme nobody could sign an app that claims links.
  const tried = iosFiles({ serviceHost: 'http://127.0.0.1:8080', appleTeam: '' })
  expect(readPlist(tried['App/App/App.entitlements']!)).toEqual({})
})

test('the pictures that the iOS project lists are drawn', () => {
  const files = iosFiles({ serviceHost: 'https://pets.example', appleTeam: '' })
  const listed = Object.entries(files)
    .filter(([path]) => path.endsWith('/Contents.json'))
    .flatMap(([path, text]) =>
      JSON.parse(text).images.map(({ filename }: { filename: string }) => path.replace('Contents.json', filename)),
    )
  expect(listed.sort()).toEqual(Object.keys(iosPictures).sort())
})
