import { appInfo } from './settings'

/** Time in ms after which the start screen disappears, even if the app has not closed it. */
const MAX_START_SCREEN_TIME = 3000

/**
 * Configuration of Capacitor, the framework that runs the app's pages on a phone. `project.ts` saves it as
 * capacitor.config.json.
 */
export const capacitorConfig = {
  appId: appInfo.id,
  appName: appInfo.name,
  webDir: 'www',
  backgroundColor: appInfo.colours.page,
  // Android phones with an older WebView show the page in `errorPath`, because they can't draw the app's pages.
  android: { minWebViewVersion: 113 },
  server: { errorPath: 'old-browser.html' },
  plugins: {
    // The app closes the start screen as soon as it shows the same picture itself, so there is no need to fade it out.
    SplashScreen: {
      launchShowDuration: MAX_START_SCREEN_TIME,
      launchFadeOutDuration: 0,
      showSpinner: true,
      spinnerColor: appInfo.colours.brand,
    },
    // The pages extend below the transparent status bar. Phones without a transparent status bar give it the colour
    // in `backgroundColor`.
    StatusBar: { overlaysWebView: true, style: 'LIGHT', backgroundColor: appInfo.colours.statusBar },
    // Without this option, the keyboard would cover the lower part of the page and the text field in it, because the
    // pages extend below the status bar.
    Keyboard: { resizeOnFullScreen: true },
  },
  ios: {
    // The list contains all Capacitor plugins except two. The plugin for the keyboard would stop the browser of an
    // iPhone from making room for the keyboard, and the one for the photo album is only needed on Android.
    includePlugins: [
      '@capacitor/app',
      '@capacitor/camera',
      '@capacitor/filesystem',
      '@capacitor/network',
      '@capacitor/screen-orientation',
      '@capacitor/share',
      '@capacitor/splash-screen',
      '@capacitor/status-bar',
      'capacitor-native-settings',
    ],
  },
}
