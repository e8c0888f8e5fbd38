import { showToast } from '../shell/overlays'
import { navigateTo } from '../shell/page-stack'
import { fillPath } from './fill-path'

/** Opens a page. If that fails, shows a toast with the text `failed` and resolves to false. */
export const goToPage = (
  path: string,
  query: Parameters<typeof fillPath>[1] = {},
  failed = '页面跳转失败',
): Promise<boolean> =>
  navigateTo(fillPath(path, query)).then(
    () => true,
    () => {
      showToast({ title: failed })
      return false
    },
  )
