import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { log } from './log'
import { startNewerVersion } from './offline'

const PAUSE = 3000

/**
 * A part of a page whose code comes when it is first drawn. The network may be gone at that moment: the code is asked
 * for until it is there.
 */
export const onDemand = <Part extends Component>(loader: AsyncComponentLoader<Part>): Part =>
  defineAsyncComponent({
    loader,
    async onError(error, retry, _, attempt) {
      log('warn', 'shell/on-demand', error)
      // Not later: the user may have begun to write something by then.
      if (attempt === 1 && (await startNewerVersion())) return
      setTimeout(retry, PAUSE)
    },
  })
