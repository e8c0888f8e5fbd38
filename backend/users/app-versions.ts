import { PLATFORM } from '../../app/data/general/codes'
import type { AppVersion } from '../../app/data/users/app-version'
import { APP_VERSION } from '../../app/services/endpoints/users'
import { type Area, type Input, ok, open } from '../core/area'
import { defineTable, type Store } from '../core/store'

interface PublishedVersion extends AppVersion {
  id: string
  /** One of `PLATFORM`. */
  type: number
}

const PACKAGE = 'com.quillmoor.app'

const version = (type: number, versionCode: number, versionName: string, updateDesc: string): PublishedVersion => ({
  id: `${type}-${versionCode}`,
  type,
  versionCode,
  versionName,
  updateDesc,
  packageName: PACKAGE,
  downloadUrl: '',
})

/** Every version that was ever published. */
const VERSIONS = defineTable<PublishedVersion>('appVersions', () =>
  Object.values(PLATFORM).flatMap((type) => [
    version(type, 99, '1.0.0', '第一个版本'),
    version(type, 100, '1.0.1', '空间页打开更快，修复了一些问题'),
  ]),
)

/** For tests: a version that phones do not have yet. */
export const publishVersion = (store: Store, input: Input) =>
  store
    .open(VERSIONS)
    .add(
      version(
        input.number('type') ?? PLATFORM.ANDROID,
        input.number('versionCode')!,
        input.text('versionName'),
        input.text('updateDesc'),
      ),
    )

export const appVersions: Area = ({ api, store }) => {
  const versions = store.open(VERSIONS)

  /** Newest first. */
  api.get(APP_VERSION.LATEST, open, ({ input }) =>
    ok(
      versions
        .filter(({ type, packageName }) => input.takes('type', type) && input.takes('packageName', packageName))
        .sort((a, b) => b.versionCode - a.versionCode)
        .map(({ id: _, type: __, ...told }) => told),
    ),
  )
}
