import { plist, type PlistValue } from './plist'
import { type Choices, ios, packaging } from './settings'

/** Upright, except for pages with a film. A page can turn the screen only to a side that stands here. */
const orientations = ['Portrait', 'PortraitUpsideDown', 'LandscapeLeft', 'LandscapeRight'].map(
  (side) => `UIInterfaceOrientation${side}`,
)

const isOnThisComputer = (host: string) => host === '127.0.0.1'

/** Only https, also to the service; an app that is tried out may call the computer that runs its simulator. */
const transport = (host: string): PlistValue =>
  isOnThisComputer(host)
    ? { NSAllowsArbitraryLoads: false, NSAllowsLocalNetworking: true }
    : {
        NSAllowsArbitraryLoads: false,
        NSExceptionDomains: { [host]: { NSIncludesSubdomains: true, NSExceptionAllowsInsecureHTTPLoads: false } },
      }

const info = (host: string): PlistValue => ({
  CFBundleIdentifier: '$(PRODUCT_BUNDLE_IDENTIFIER)',
  CFBundleExecutable: '$(EXECUTABLE_NAME)',
  CFBundleName: '$(PRODUCT_NAME)',
  CFBundlePackageType: 'APPL',
  CFBundleInfoDictionaryVersion: '6.0',
  CFBundleDisplayName: packaging.name,
  CFBundleShortVersionString: packaging.version,
  CFBundleVersion: String(packaging.versionCode),
  // The phone's own pages in the app, such as the album, speak the app's language.
  CFBundleDevelopmentRegion: 'zh-Hans',
  CFBundleLocalizations: ['zh-Hans'],
  LSRequiresIPhoneOS: true,
  UIRequiredDeviceCapabilities: ['arm64'],
  UILaunchStoryboardName: 'LaunchScreen',
  UIMainStoryboardFile: 'Main',
  UIStatusBarStyle: 'UIStatusBarStyleDarkContent',
  UIViewControllerBasedStatusBarAppearance: true,
  // An iPad lets no app that shares the screen choose its side.
  UIRequiresFullScreen: true,
  UISupportedInterfaceOrientations: orientations,
  NSAppTransportSecurity: transport(host),
  ...ios.usage,
  CAPACITOR_DEBUG: '$(CAPACITOR_DEBUG)',
})

/** Links to the service open the app. Only teams in Apple's developer program may say so; others could not sign it. */
const entitlements = (host: string, team: string): PlistValue =>
  team ? { 'com.apple.developer.associated-domains': [`applinks:${host}`] } : {}

/** Apple's store wants a reason for some of the system's services. The app's own files are listed with their dates. */
const privacy: PlistValue = {
  NSPrivacyTracking: false,
  NSPrivacyAccessedAPITypes: [
    {
      NSPrivacyAccessedAPIType: 'NSPrivacyAccessedAPICategoryFileTimestamp',
      NSPrivacyAccessedAPITypeReasons: ['C617.1'],
    },
  ],
}

const images = (files: Record<string, string>[]) =>
  JSON.stringify({ images: files, info: { version: 1, author: 'xcode' } })

/** Text files of the iOS project, by their place in it. */
export function iosFiles({ serviceHost, appleTeam }: Choices): Record<string, string> {
  const { hostname } = new URL(serviceHost)
  return {
    'App/App/Info.plist': plist(info(hostname)),
    'App/App/App.entitlements': plist(entitlements(hostname, appleTeam)),
    'App/App/PrivacyInfo.xcprivacy': plist(privacy),
    'App/App/Assets.xcassets/Contents.json': images([]),
    'App/App/Assets.xcassets/AppIcon.appiconset/Contents.json': images([
      { filename: 'icon.png', idiom: 'universal', platform: 'ios', size: '1024x1024' },
    ]),
    'App/App/Assets.xcassets/Splash.imageset/Contents.json': images(
      ['1x', '2x', '3x'].map((scale) => ({ filename: `${scale}.png`, idiom: 'universal', scale })),
    ),
  }
}
