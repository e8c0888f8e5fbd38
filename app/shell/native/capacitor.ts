/**
 * A method of a Capacitor plugin. Capacitor adds the plugins to `window` before the app's script runs. Their packages
 * are in `native/package.json`. This file has only the types of the parts that the app uses.
 */
type Method<Options = void, Result = void> = (options: Options) => Promise<Result>
type Events<Name extends string, Data = void> = {
  addListener(event: Name, listener: (data: Data) => void): { remove(): unknown }
}

export type Grant = 'granted' | 'limited' | 'denied' | 'prompt' | 'prompt-with-rationale'
interface FileLocation {
  path: string
  directory: string
}

interface Plugins {
  App: Events<'backButton' | 'pause' | 'resume'> &
    Events<'appStateChange', { isActive: boolean }> &
    Events<'appUrlOpen', { url: string }> & {
      /** Only on Android. */
      exitApp: Method
      minimizeApp: Method
      getLaunchUrl: Method<void, { url?: string } | undefined>
    }
  /** Used only to check permissions. Pictures are chosen with a file input, as in a browser. */
  Camera: { checkPermissions: Method<void, { camera: Grant; photos: Grant }> }
  Filesystem: {
    getUri: Method<FileLocation, { uri: string }>
    /** `data` is Base64 text, also in `appendFile`. */
    writeFile: Method<FileLocation & { data: string; recursive: true }>
    appendFile: Method<FileLocation & { data: string }>
    deleteFile: Method<FileLocation>
    /** Rejects if the file does not exist. */
    stat: Method<FileLocation>
    readdir: Method<FileLocation, { files: { name: string; size: number }[] }>
  }
  /** Only on Android. */
  Keyboard: Events<'keyboardWillShow', { keyboardHeight: number }> & Events<'keyboardWillHide'>
  /** Only on Android. */
  Media: {
    getAlbumsPath: Method<void, { path: string }>
    /** Rejects if an album with this name exists. */
    createAlbum: Method<{ name: string }>
    /** Saves a photo or a video. */
    savePhoto: Method<{ path: string; albumIdentifier: string }>
  }
  NativeSettings: { open: Method<{ optionAndroid: string; optionIOS: string }> }
  Network: Events<'networkStatusChange', NetworkStatus> & { getStatus: Method<void, NetworkStatus> }
  ScreenOrientation: { lock: Method<{ orientation: string }>; unlock: Method }
  /** Resolves to what the user has done with the files. Rejects if the user cancels. */
  Share: { share: Method<{ files: string[] }, { activityType?: string }> }
  SplashScreen: { hide: Method }
  StatusBar: {
    /** DARK shows light text, for dark pages. */
    setStyle: Method<{ style: 'DARK' | 'LIGHT' }>
    hide: Method
    show: Method
    getInfo: Method<void, { height: number }>
  }
}

export interface NetworkStatus {
  connected: boolean
  connectionType: 'wifi' | 'cellular' | 'none' | 'unknown'
}

interface Capacitor {
  getPlatform(): string
  /** Turns the `file://` address of a file into one that the page can load. */
  convertFileSrc(uri: string): string
  Plugins: Plugins
}

declare global {
  interface Window {
    Capacitor: Capacitor
  }
}

export const plugins = window.Capacitor.Plugins
export const isAndroid = window.Capacitor.getPlatform() === 'android'
