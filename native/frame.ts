import { packaging } from './settings'

/** What the frame around the app is told; the tool reads it as capacitor.config.json. */
export const frame = {
  appId: packaging.id,
  appName: packaging.name,
  webDir: 'www',
  backgroundColor: packaging.colours.page,
  plugins: {
    // Closed by the app once its first picture stands.
    SplashScreen: { launchAutoHide: false, showSpinner: true, spinnerColor: packaging.colours.brand },
    // Pages begin below it, at the screen's upper edge.
    StatusBar: { overlaysWebView: true, style: 'LIGHT', backgroundColor: packaging.colours.statusBar },
    // It lies over the page; pages make room for it themselves.
    Keyboard: { resize: 'none' },
  },
}
