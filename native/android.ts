import { android, packaging } from './settings'

const lines = (parts: string[], indent: number) => parts.join(`\n${' '.repeat(indent)}`)

const permissions = Object.entries(android.permissions).map(([name, { upTo, neverForLocation }]) =>
  [
    `<uses-permission android:name="android.permission.${name}"`,
    upTo && `android:maxSdkVersion="${upTo}"`,
    neverForLocation && 'android:usesPermissionFlags="neverForLocation"',
    '/>',
  ]
    .filter(Boolean)
    .join(' '),
)

const features = Object.entries(android.features).map(
  ([name, isRequired]) => `<uses-feature android:name="${name}" android:required="${isRequired}" />`,
)

const manifest = `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">

  ${lines(permissions, 2)}

  ${lines(features, 2)}

  <!-- No copy of the phone's data: a session on two phones would end on both. -->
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

    <!-- Hands the camera the file for its picture. -->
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

const strings = `<?xml version="1.0" encoding="utf-8"?>
<resources>
  <string name="app_name">${packaging.name}</string>
</resources>
`

/** Otherwise Android 15 would lay the phone's own buttons over the page's lower edge. */
const ownEdge = '<item name="android:windowOptOutEdgeToEdgeEnforcement">true</item>'

/** The tool's own code asks for the name AppTheme.NoActionBar. */
const styles = `<?xml version="1.0" encoding="utf-8"?>
<resources>
  <color name="brand">${packaging.colours.brand}</color>
  <color name="page">${packaging.colours.page}</color>
  <color name="start">${packaging.colours.start}</color>
  <color name="safe_area">${packaging.colours.safeArea}</color>

  <style name="AppTheme.NoActionBar" parent="Theme.AppCompat.DayNight.NoActionBar">
    <item name="colorAccent">@color/brand</item>
    <item name="android:windowBackground">@color/page</item>
    <item name="android:navigationBarColor">@color/safe_area</item>
    ${ownEdge}
  </style>

  <!-- From Android 12 on, the phone itself draws the start screen: the launcher icon on this colour. -->
  <style name="AppTheme.Start" parent="Theme.SplashScreen">
    <item name="windowSplashScreenBackground">@color/start</item>
    <item name="postSplashScreenTheme">@style/AppTheme.NoActionBar</item>
    <item name="android:windowBackground">@drawable/start_screen</item>
    ${ownEdge}
  </style>
</resources>
`

/** The picture keeps its shape and hangs over the edges of every phone's screen. */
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

const launcherIcon = `<?xml version="1.0" encoding="utf-8"?>
<adaptive-icon xmlns:android="http://schemas.android.com/apk/res/android">
  <background android:drawable="@mipmap/ic_launcher_background" />
  <foreground android:drawable="@mipmap/ic_launcher_foreground" />
  <monochrome android:drawable="@mipmap/ic_launcher_monochrome" />
</adaptive-icon>
`

/** Apps under development may call a backend on the computer at the other end of the cable. */
const debugManifest = `<?xml version="1.0" encoding="utf-8"?>
<manifest xmlns:android="http://schemas.android.com/apk/res/android">
  <application android:networkSecurityConfig="@xml/cable" />
</manifest>
`
const cable = `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
  <base-config cleartextTrafficPermitted="false" />
  <domain-config cleartextTrafficPermitted="true">
    <domain includeSubdomains="false">127.0.0.1</domain>
  </domain-config>
</network-security-config>
`

const gradle = `apply plugin: 'com.android.application'

android {
    namespace = '${packaging.id}'
    compileSdk = rootProject.ext.compileSdkVersion
    defaultConfig {
        applicationId = '${packaging.id}'
        minSdk = rootProject.ext.minSdkVersion
        targetSdk = rootProject.ext.targetSdkVersion
        versionCode = ${packaging.versionCode}
        versionName = '${packaging.version}'
        ndk {
            abiFilters ${android.processors.map((name) => `'${name}'`).join(', ')}
        }
    }

    // The key with which the app is signed for the stores, where this build is told of one.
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

// The plugins.
apply from: 'capacitor.build.gradle'
`

/** Text files of the Android project, by their place in it. */
export const androidFiles: Record<string, string> = {
  'app/build.gradle': gradle,
  'app/src/main/AndroidManifest.xml': manifest,
  'app/src/main/res/values/strings.xml': strings,
  'app/src/main/res/values/styles.xml': styles,
  'app/src/main/res/xml/file_paths.xml': filePaths,
  'app/src/main/res/drawable/start_screen.xml': startScreen,
  'app/src/main/res/mipmap-anydpi-v26/ic_launcher.xml': launcherIcon,
  'app/src/main/res/mipmap-anydpi-v26/ic_launcher_round.xml': launcherIcon,
  'app/src/debug/AndroidManifest.xml': debugManifest,
  'app/src/debug/res/xml/cable.xml': cable,
}
