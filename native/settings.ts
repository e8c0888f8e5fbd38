import { settings } from '../app/settings'

/** What may differ from one build of the packages to the next. */
export interface Choices {
  /** Scheme and host of the service that the app calls. */
  serviceHost: string
  /** The Apple team that signs the app, by its id; "" leaves that to Xcode. */
  appleTeam: string
}

/** Which phones are asked for a permission, by Android's level, and on which terms. */
interface Terms {
  upTo?: number
  /** Devices are looked for, not the place where the phone is. */
  neverForLocation?: boolean
}

/** What phones and their stores want to know of the app. */
export const packaging = {
  name: settings.name,
  id: settings.packageId,
  version: settings.version,
  versionCode: settings.versionCode,
  colours: {
    /** For what the phone draws in the app: the handles at selected text, a waiting sign. */
    brand: '#51B459',
    /** Behind every page until it is drawn. */
    page: '#F8F8F8',
    statusBar: '#FFFFFF',
    /** Below the page, where a phone has its own buttons there. */
    safeArea: '#000000',
    /** Around what the start screen shows; the app's first picture has it, too. */
    start: '#EEF8EC',
  },
} as const

export const android: {
  permissions: Record<string, Terms>
  features: Record<string, boolean>
  processors: string[]
} = {
  permissions: {
    INTERNET: {},
    ACCESS_NETWORK_STATE: {},
    CHANGE_NETWORK_STATE: {},
    ACCESS_WIFI_STATE: {},
    CHANGE_WIFI_STATE: {},
    VIBRATE: {},
    WAKE_LOCK: {},
    CAMERA: {},
    FLASHLIGHT: {},
    RECORD_AUDIO: {},
    MODIFY_AUDIO_SETTINGS: {},
    BLUETOOTH_SCAN: { neverForLocation: true },
    BLUETOOTH_ADVERTISE: {},
    BLUETOOTH_CONNECT: {},
    // What the three were called before.
    BLUETOOTH: { upTo: 30 },
    BLUETOOTH_ADMIN: { upTo: 30 },
    // The phone's own album opens without, so a store may ask why this is here.
    READ_MEDIA_IMAGES: {},
    // What it was called before; newer phones save pictures without asking.
    READ_EXTERNAL_STORAGE: { upTo: 32 },
    WRITE_EXTERNAL_STORAGE: { upTo: 29 },
  },
  /** Parts of the phone, and whether stores hide the app from phones without. Without a camera there is the album. */
  features: {
    'android.hardware.bluetooth': true,
    'android.hardware.bluetooth_le': true,
    'android.hardware.camera': false,
    'android.hardware.camera.autofocus': false,
    'android.hardware.microphone': false,
  },
  /** For which native code is packed. */
  processors: ['armeabi-v7a', 'arm64-v8a'],
}

export const ios = {
  /** What the phone says when it asks the user; without its text the app would be ended instead. */
  usage: {
    NSBluetoothAlwaysUsageDescription: '此应用需要使用蓝牙来搜索和连接智能设备',
    NSBluetoothPeripheralUsageDescription: '此应用需要使用蓝牙来连接智能设备',
    NSLocationWhenInUseUsageDescription: '此应用需要位置权限来搜索蓝牙设备',
    NSLocationAlwaysUsageDescription: '此应用需要位置权限来搜索蓝牙设备',
    NSLocationAlwaysAndWhenInUseUsageDescription: '此应用需要位置权限来搜索蓝牙设备',
    NSPhotoLibraryUsageDescription: '此应用需要访问您的相册来选择图片',
    NSPhotoLibraryAddUsageDescription: '此应用需要保存生成的图片到相册',
    NSCameraUsageDescription: '此应用需要使用相机拍摄照片',
    NSMicrophoneUsageDescription: '此应用需要使用麦克风录制语音消息',
  },
}
