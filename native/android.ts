/*
 * Builds the text files of the Android project as plain strings while the module loads, filling in
 * values from `android` and `appInfo`. `androidFiles` maps them to their paths, and
 * `createOrUpdateProject` writes them after Capacitor's sync, so they replace a file that
 * Capacitor left at the same path. The files refer to one another by resource name: the manifest
 * needs the app name, the themes and the file paths, and the start theme needs the start screen.
 * For a new project, Capacitor's own `res` folder is deleted first, so a resource renamed here
 * must be renamed wherever it is used.
 */
import { android, appInfo } from './settings'

/** Joins lines of XML. Each line except the first gets this number of spaces in front. */
const joinLines = (lines: string[], spacesInFront: number) => lines.join(`\n${' '.repeat(spacesInFront)}`)

/**
 * Builds one element for each permission. Attributes without a value become undefined or false,
 * and the filter drops them before the parts are joined, so no stray spaces or words remain. For
 * example, BLUETOOTH with a `maxSdkVersion` of 30 becomes `<uses-permission
 * android:name="android.permission.BLUETOOTH" android:maxSdkVersion="30" />`.
 */
const permissions = Object.entries(android.permissions).map(([name, { maxSdkVersion, neverForLocation }]) =>
  [
    `<uses-permission android:name="android.permission.${name}"`,
    maxSdkVersion && `android:maxSdkVersion="${maxSdkVersion}"`,
    neverForLocation && 'android:usesPermissionFlags="neverForLocation"',
    '/>',
  ]
    .filter(Boolean)
    .join(' '),
)

/**
 * The value is written out even if it is false, because Android takes a missing `android:required`
 * as true, and app stores may then hide the app from devices without the feature.
 */
const features = Object.entries(android.features).map(
  ([name, isRequired]) => `<uses-feature android:name="${name}" android:required="${isRequired}" />`,
)

/**
 * The activity starts with AppTheme.Start, whose `postSplashScreenTheme` names the theme that
 * follows. `configChanges` lists the changes that don't make Android create the activity again,
 * which would load the page anew. The backslash before `${applicationId}` keeps JavaScript from
 * filling it in, because Gradle does that during the build. `.MainActivity` is relative to the
 * `namespace` in build.gradle.
 */
const manifest = `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">

  ${joinLines(permissions, 2)}

  ${joinLines(features, 2)}

  <!-- No backup, because a copy of the data on a second phone would end the session on both phones. -->
  <application
    android:allowBackup="false"
    android:icon="@mipmap/ic_launcher"
    android:roundIcon="@mipmap/ic_launcher_round"
    android:label="@string/app_name"
    android:theme="@style/AppTheme.NoActionBar"
    android:usesCleartextTraffic="false">

    <activity
      android:name=".MainActivity"
      android:exported="true"
      android:launchMode="singleTask"
      android:screenOrientation="userPortrait"
      android:theme="@style/AppTheme.Start"
      android:windowSoftInputMode="adjustResize"
      android:configChanges="orientation|keyboardHidden|keyboard|screenSize|locale|smallestScreenSize|screenLayout|uiMode|navigation">
      <intent-filter>
        <action android:name="android.intent.action.MAIN" />
        <category android:name="android.intent.category.LAUNCHER" />
      </intent-filter>
    </activity>

    <!-- Allows the camera to save its photo in a file of this app. -->
    <provider
      android:name="androidx.core.content.FileProvider"
      android:authorities="\${applicationId}.fileprovider"
      android:exported="false"
      android:grantUriPermissions="true">
      <meta-data android:name="android.support.FILE_PROVIDER_PATHS" android:resource="@xml/file_paths" />
    </provider>
  </application>
</manifest>
`

const filePaths = `<?xml version="1.0" encoding="utf-8"?>
<paths>
  <external-path name="pictures" path="." />
  <cache-path name="cache" path="." />
</paths>
`

/**
 * The name is inserted without escaping, so it must already be valid in an Android string
 * resource: `&` would have to be `&amp;`, for example.
 */
const strings = `<?xml version="1.0" encoding="utf-8"?>
<resources>
  <string name="app_name">${appInfo.name}</string>
</resources>
`

/** A setting without which Android 15 would draw its navigation buttons over the lower edge of the page. */
const edgeToEdgeOptOut = '<item name="android:windowOptOutEdgeToEdgeEnforcement">true</item>'

/** Colours and themes. Don't rename AppTheme.NoActionBar, because Capacitor's code uses that name. */
const styles = `<?xml version="1.0" encoding="utf-8"?>
<resources>
  <color name="brand">${appInfo.colours.brand}</color>
  <color name="page">${appInfo.colours.page}</color>
  <color name="start">${appInfo.colours.start}</color>
  <color name="safe_area">${appInfo.colours.safeArea}</color>

  <style name="AppTheme.NoActionBar" parent="Theme.AppCompat.DayNight.NoActionBar">
    <item name="colorAccent">@color/brand</item>
    <item name="android:windowBackground">@color/page</item>
    <item name="android:navigationBarColor">@color/safe_area</item>
    ${edgeToEdgeOptOut}
  </style>

  <!-- Since Android 12, the system draws the start screen itself: the app's icon on this colour. -->
  <style name="AppTheme.Start" parent="Theme.SplashScreen">
    <item name="windowSplashScreenBackground">@color/start</item>
    <item name="postSplashScreenTheme">@style/AppTheme.NoActionBar</item>
    <item name="android:windowBackground">@drawable/start_screen</item>
    ${edgeToEdgeOptOut}
  </style>
</resources>
`

/**
 * The start screen. Its picture is larger than the screen of every phone, so that it covers the screen without being
 * distorted.
 */
const startScreen = `<?xml version="1.0" encoding="utf-8"?>
<layer-list xmlns:android="http://schemas.android.com/apk/res/android">
  <item android:drawable="@color/start" />
  <item
    android:drawable="@drawable/start_picture"
    android:gravity="center"
    android:width="540dp"
    android:height="941dp" />
</layer-list>
`

/**
 * Serves as both the normal and the round icon, since the system cuts the layers into shape
 * itself. The folder `mipmap-anydpi-v26` limits it to Android 8 and later. Android 13 and later
 * can tint the monochrome layer to match the wallpaper.
 */
const launcherIcon = `<?xml version="1.0" encoding="utf-8"?>
<adaptive-icon xmlns:android="http://schemas.android.com/apk/res/android">
  <background android:drawable="@mipmap/ic_launcher_background" />
  <foreground android:drawable="@mipmap/ic_launcher_foreground" />
  <monochrome android:drawable="@mipmap/ic_launcher_monochrome" />
</adaptive-icon>
`

/** Allows debug builds to use http for a backend on the computer to which the phone is connected by cable. */
const debugManifest = `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">
  <application android:networkSecurityConfig="@xml/cable" />
</manifest>
`
const networkSecurityConfig = `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
  <base-config cleartextTrafficPermitted="false" />
  <domain-config cleartextTrafficPermitted="true">
    <domain includeSubdomains="false">127.0.0.1</domain>
  </domain-config>
</network-security-config>
`

/**
 * JavaScript fills in the `${...}` parts now, while names such as `$coreSplashScreenVersion`,
 * which have no braces, are left for Gradle. Two processors a and b would become `'a', 'b'`.
 * `versionCode` has no quotes because Gradle expects a whole number there. The versions in
 * `rootProject.ext` must be defined by the root project.
 */
const buildGradle = `apply plugin: 'com.android.application'

android {
    namespace = '${appInfo.id}'
    compileSdk = rootProject.ext.compileSdkVersion
    defaultConfig {
        applicationId = '${appInfo.id}'
        minSdk = rootProject.ext.minSdkVersion
        targetSdk = rootProject.ext.targetSdkVersion
        versionCode = ${appInfo.versionCode}
        versionName = '${appInfo.version}'
        ndk {
            abiFilters ${android.processors.map((name) => `'${name}'`).join(', ')}
        }
    }

    // The key that signs the app for the app stores, if the environment variables contain one.
    def keystore = System.getenv('ANDROID_KEYSTORE')
    if (keystore) {
        signingConfigs {
            release {
                storeFile = file(keystore)
                storePassword = System.getenv('ANDROID_KEYSTORE_PASSWORD')
                keyAlias = System.getenv('ANDROID_KEY_ALIAS')
                keyPassword = System.getenv('ANDROID_KEY_PASSWORD')
            }
        }
        buildTypes.release.signingConfig = signingConfigs.release
    }
}

dependencies {
    implementation "androidx.appcompat:appcompat:$androidxAppCompatVersion"
    implementation "androidx.core:core-splashscreen:$coreSplashScreenVersion"
    implementation project(':capacitor-android')
    implementation project(':capacitor-cordova-android-plugins')
}

// Adds the Capacitor plugins.
apply from: 'capacitor.build.gradle'
`

/** The text files of the Android project, by their paths in it. */
export const androidFiles: Record<string, string> = {
  'app/build.gradle': buildGradle,
  'app/src/main/AndroidManifest.xml': manifest,
  'app/src/main/res/values/strings.xml': strings,
  'app/src/main/res/values/styles.xml': styles,
  'app/src/main/res/xml/file_paths.xml': filePaths,
  'app/src/main/res/drawable/start_screen.xml': startScreen,
  'app/src/main/res/mipmap-anydpi-v26/ic_launcher.xml': launcherIcon,
  'app/src/main/res/mipmap-anydpi-v26/ic_launcher_round.xml': launcherIcon,
  'app/src/debug/AndroidManifest.xml': debugManifest,
  'app/src/debug/res/xml/cable.xml': networkSecurityConfig,
}
