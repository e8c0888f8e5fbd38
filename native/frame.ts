import { packaging } from './settings'

/** ms. Should the app not close the start screen, it goes by itself. */
const LONGEST_START = 3000

/** What the frame around the app is told; the tool reads it as capacitor.config.json. */
export const frame = {
  appId: packaging.id,
  appName: packaging.name,
  webDir: 'www',
  backgroundColor: packaging.colours.page,
  // Older ones cannot draw the pages, and would show the start screen's picture for ever.
  android: { minWebViewVersion: 113 },
  server: { errorPath: 'old-browser.html' },
  plugins: {
    // The app closes it once its own first picture stands, which looks the same: nothing has to fade.
    SplashScreen: {
      launchShowDuration: LONGEST_START,
      launchFadeOutDuration: 0,
      showSpinner: true,
      spinnerColor: packaging.colours.brand,
    },
    // Pages reach up to the edge of the screen; the colour is for phones where they cannot.
    StatusBar: { overlaysWebView: true, style: 'LIGHT', backgroundColor: packaging.colours.statusBar },
    // Without this it would lie over a page that reaches under the status bar, and over the field that is typed in.
    Keyboard: { resizeOnFullScreen: true },
  },
  ios: {
    // Not the keyboard's: it would keep an iPhone's browser from making room by itself. Nor the album's, for Android.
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
