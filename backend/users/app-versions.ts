import { PLATFORM } from '../../app/data/general/codes'
import type { AppVersion } from '../../app/data/users/app-version'
import { APP_VERSION } from '../../app/services/endpoints/users'
import { type RouteModule, type Input, ok, publicRoute } from '../core/routes'
import { defineTable, type Store } from '../core/store'

interface PublishedVersion extends AppVersion {
  id: string
  /** One of `PLATFORM`. */
  type: number
}

const PACKAGE_NAME = 'com.quillmoor.app'

const createVersionRecord = (
  type: number,
  versionCode: number,
  versionName: string,
  updateDesc: string,
): PublishedVersion => ({
  id: `${type}-${versionCode}`,
  type,
  versionCode,
  versionName,
  updateDesc,
  packageName: PACKAGE_NAME,
  downloadUrl: '',
})

/** All published versions of the app. */
const VERSIONS = defineTable<PublishedVersion>('appVersions', () =>
  Object.values(PLATFORM).flatMap((type) => [
    createVersionRecord(type, 99, '1.0.0', '第一个版本'),
    createVersionRecord(type, 100, '1.0.1', '空间页打开更快，修复了一些问题'),
  ]),
)

/** Publishes a version that is newer than the one on the phones. Only for tests. */
export const publishVersion = (store: Store, input: Input) =>
  store
    .open(VERSIONS)
    .add(
      createVersionRecord(
        input.number('type') ?? PLATFORM.ANDROID,
        input.number('versionCode')!,
        input.text('versionName'),
        input.text('updateDesc'),
      ),
    )

/** Route that the app uses to look for a newer version. */
export const appVersions: RouteModule = ({ api, store }) => {
  const versions = store.open(VERSIONS)

  /** Returns all versions of the app for one platform, newest first. */
  api.get(APP_VERSION.LATEST, publicRoute, ({ input }) =>
    ok(
      versions
        .filter(
          ({ type, packageName }) =>
            input.matchesFilter('type', type) && input.matchesFilter('packageName', packageName),
        )
        .sort((a, b) => b.versionCode - a.versionCode)
        .map(({ id: _, type: __, ...publicFields }) => publicFields),
    ),
  )
}
