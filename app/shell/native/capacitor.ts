/**
 * The phone, as Capacitor lays it into the page before the app's script runs. Each plugin is a package of
 * `native/package.json`; here stands what the app uses of it.
 */
type Call<Options = void, Answer = void> = (options: Options) => Promise<Answer>
type Event<Name extends string, What = void> = {
  addListener(event: Name, hear: (what: What) => void): { remove(): unknown }
}

export type Grant = 'granted' | 'limited' | 'denied' | 'prompt' | 'prompt-with-rationale'
interface Place {
  path: string
  directory: string
}

interface Plugins {
  App: Event<'backButton' | 'pause' | 'resume'> &
    Event<'appStateChange', { isActive: boolean }> &
    Event<'appUrlOpen', { url: string }> & {
      /** Only Android. */
      exitApp: Call
      minimizeApp: Call
      getLaunchUrl: Call<void, { url?: string } | undefined>
    }
  /** Says what the app may do; pictures are chosen as in a browser. */
  Camera: { checkPermissions: Call<void, { camera: Grant; photos: Grant }> }
  Filesystem: {
    getUri: Call<Place, { uri: string }>
    /** `data` is Base64; so is that of `appendFile`. */
    writeFile: Call<Place & { data: string; recursive: true }>
    appendFile: Call<Place & { data: string }>
    deleteFile: Call<Place>
    /** Fails when there is no such file. */
    stat: Call<Place>
    readdir: Call<Place, { files: { name: string; size: number }[] }>
  }
  /** Only Android. */
  Keyboard: Event<'keyboardWillShow', { keyboardHeight: number }> & Event<'keyboardWillHide'>
  /** Only Android. */
  Media: {
    getAlbumsPath: Call<void, { path: string }>
    /** Fails when there is one of that name. */
    createAlbum: Call<{ name: string }>
    /** Takes films, too. */
    savePhoto: Call<{ path: string; albumIdentifier: string }>
  }
  NativeSettings: { open: Call<{ optionAndroid: string; optionIOS: string }> }
  Network: Event<'networkStatusChange', NetworkStatus> & { getStatus: Call<void, NetworkStatus> }
  ScreenOrientation: { lock: Call<{ orientation: string }>; unlock: Call }
  /** Answers what the user has done with the files; fails when that is nothing. */
  Share: { share: Call<{ files: string[] }, { activityType?: string }> }
  SplashScreen: { hide: Call }
  StatusBar: {
    /** DARK has light text, for dark pages. */
    setStyle: Call<{ style: 'DARK' | 'LIGHT' }>
    hide: Call
    show: Call
    getInfo: Call<void, { height: number }>
  }
}

export interface NetworkStatus {
  connected: boolean
  connectionType: 'wifi' | 'cellular' | 'none' | 'unknown'
}

interface Capacitor {
  getPlatform(): string
  /** The address of a file of this phone, as the page can load it. */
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
