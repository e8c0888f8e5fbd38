import { buildPlist, type PlistValue } from './plist'
import { type BuildOptions, ios, appInfo } from './settings'

/**
 * The orientations that a page may choose. Most pages are always upright, but pages with a video can be rotated.
 */
const orientations = ['Portrait', 'PortraitUpsideDown', 'LandscapeLeft', 'LandscapeRight'].map(
  (side) => `UIInterfaceOrientation${side}`,
)

const isThisComputer = (host: string) => host === '127.0.0.1'

/**
 * Allows only https requests. An app whose backend runs on the same computer as the iPhone simulator may also use http.
 */
const buildTransportSecuritySettings = (host: string): PlistValue =>
  isThisComputer(host)
    ? { NSAllowsArbitraryLoads: false, NSAllowsLocalNetworking: true }
    : {
        NSAllowsArbitraryLoads: false,
        NSExceptionDomains: { [host]: { NSIncludesSubdomains: true, NSExceptionAllowsInsecureHTTPLoads: false } },
      }

const buildInfoPlist = (host: string): PlistValue => ({
  CFBundleIdentifier: '$(PRODUCT_BUNDLE_IDENTIFIER)',
  CFBundleExecutable: '$(EXECUTABLE_NAME)',
  CFBundleName: '$(PRODUCT_NAME)',
  CFBundlePackageType: 'APPL',
  CFBundleInfoDictionaryVersion: '6.0',
  CFBundleDisplayName: appInfo.name,
  CFBundleShortVersionString: appInfo.version,
  CFBundleVersion: String(appInfo.versionCode),
  // The language for pages of the system that appear in the app, such as the photo album.
  CFBundleDevelopmentRegion: 'zh-Hans',
  CFBundleLocalizations: ['zh-Hans'],
  LSRequiresIPhoneOS: true,
  UIRequiredDeviceCapabilities: ['arm64'],
  UILaunchStoryboardName: 'LaunchScreen',
  UIMainStoryboardFile: 'Main',
  UIStatusBarStyle: 'UIStatusBarStyleDarkContent',
  UIViewControllerBasedStatusBarAppearance: true,
  // Needed on iPads, where an app can't rotate the screen while another app is visible beside it.
  UIRequiresFullScreen: true,
  UISupportedInterfaceOrientations: orientations,
  NSAppTransportSecurity: buildTransportSecuritySettings(host),
  ...ios.permissionTexts,
  CAPACITOR_DEBUG: '$(CAPACITOR_DEBUG)',
})

/**
 * Lets links to the service open the app. Without a team the list is empty, because only members of Apple's developer
 * program can sign an app with this entitlement.
 */
const buildEntitlements = (host: string, appleTeam: string): PlistValue =>
  appleTeam ? { 'com.apple.developer.associated-domains': [`applinks:${host}`] } : {}

/**
 * Apple's app store requires a reason for the use of some system functions. The reason C617.1 means that the app reads
 * the dates of its own files.
 */
const privacyManifest: PlistValue = {
  NSPrivacyTracking: false,
  NSPrivacyAccessedAPITypes: [
    {
      NSPrivacyAccessedAPIType: 'NSPrivacyAccessedAPICategoryFileTimestamp',
      NSPrivacyAccessedAPITypeReasons: ['C617.1'],
    },
  ],
}

/** Returns the content of Contents.json, which lists the image files of a folder for Xcode. */
const buildImageList = (files: Record<string, string>[]) =>
  JSON.stringify({ images: files, info: { version: 1, author: 'xcode' } })

/** Returns the text files of the iOS project, by their paths in it. */
export function buildIosFiles({ serviceHost, appleTeam }: BuildOptions): Record<string, string> {
  const { hostname } = new URL(serviceHost)
  return {
    'App/App/Info.plist': buildPlist(buildInfoPlist(hostname)),
    'App/App/App.entitlements': buildPlist(buildEntitlements(hostname, appleTeam)),
    'App/App/PrivacyInfo.xcprivacy': buildPlist(privacyManifest),
    'App/App/Assets.xcassets/Contents.json': buildImageList([]),
    'App/App/Assets.xcassets/AppIcon.appiconset/Contents.json': buildImageList([
      { filename: 'icon.png', idiom: 'universal', platform: 'ios', size: '1024x1024' },
    ]),
    'App/App/Assets.xcassets/Splash.imageset/Contents.json': buildImageList(
      ['1x', '2x', '3x'].map((scale) => ({ filename: `${scale}.png`, idiom: 'universal', scale })),
    ),
  }
}
