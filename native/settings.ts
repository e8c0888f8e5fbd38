import { settings } from '../app/settings'

/** Options that can be different in each build of the packaged app. */
export interface BuildOptions {
  /** Scheme and host of the backend, such as "https://pets.example". */
  serviceHost: string
  /** Id of the Apple team that signs the app. If it is empty, the developer chooses a team in Xcode. */
  appleTeam: string
}

/** Options of an Android permission. */
interface PermissionOptions {
  /** The last API level of Android on which the app requests the permission. Newer versions don't need it. */
  maxSdkVersion?: number
  /** Tells Android that the app uses Bluetooth only to find devices, not to find out where the phone is. */
  neverForLocation?: boolean
}

/** Name, id, version and colours of the app for the Android and iOS projects. */
export const appInfo = {
  name: settings.name,
  id: settings.packageId,
  version: settings.version,
  versionCode: settings.versionCode,
  colours: {
    /** Colour of elements that the phone draws in the app, such as the handles of selected text. */
    brand: '#51B459',
    /** Background of a page until its content is drawn. */
    page: '#F8F8F8',
    statusBar: '#FFFFFF',
    /** Background of the phone's navigation buttons below the page. */
    safeArea: '#000000',
    /** Background of the start screen, and of the picture that the app shows after it. */
    start: '#EEF8EC',
  },
} as const

export const android: {
  permissions: Record<string, PermissionOptions>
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
    // The two Bluetooth permissions that older versions of Android use in place of the three above.
    BLUETOOTH: { maxSdkVersion: 30 },
    BLUETOOTH_ADMIN: { maxSdkVersion: 30 },
    // An app store may ask why the app has this permission, because it can open the photo album without it.
    READ_MEDIA_IMAGES: {},
    // Older versions of Android use these two. Newer ones need no permission to save pictures.
    READ_EXTERNAL_STORAGE: { maxSdkVersion: 32 },
    WRITE_EXTERNAL_STORAGE: { maxSdkVersion: 29 },
  },
  /**
   * Parts of the phone that the app uses. With `true`, stores don't offer the app for phones without this part. The
   * camera is optional, because users can choose photos from the album.
   */
  features: {
    'android.hardware.bluetooth': true,
    'android.hardware.bluetooth_le': true,
    'android.hardware.camera': false,
    'android.hardware.camera.autofocus': false,
    'android.hardware.microphone': false,
  },
  /** Types of processors on which the app can run. */
  processors: ['armeabi-v7a', 'arm64-v8a'],
}

export const ios = {
  /** Texts that an iPhone shows when it asks the user for a permission. If one is missing, iOS ends the app instead. */
  permissionTexts: {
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
