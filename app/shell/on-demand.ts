import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { isStuck } from './load-code'
import { log } from './log'
import { startAnewOnce, startNewerVersion } from './offline'
import { topPage, type OpenPage } from './page-stack'

const PAUSE = 3000

/**
 * A part of a page whose code comes when it is first drawn. The network may be gone at that moment: the code is asked
 * for until it is there.
 */
export function onDemand<Part extends Component>(loader: AsyncComponentLoader<Part>): Part {
  let page: OpenPage | undefined
  return defineAsyncComponent({
    loader,
    async onError(error, retry, _, attempt) {
      log('warn', 'shell/on-demand', error)
      if (attempt === 1) {
        page = topPage()
        if (await startNewerVersion()) return
      }
      // On another page the user may have begun to write something.
      else if (page === topPage() && (await isStuck(loader)) && startAnewOnce()) return
      setTimeout(retry, PAUSE)
    },
  })
}
