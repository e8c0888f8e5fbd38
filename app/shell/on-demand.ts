import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { log } from './log'

const PAUSE = 3000

/**
 * A part of a page whose code comes when it is first drawn. The network may be gone at that moment: the code is asked
 * for until it is there.
 */
export const onDemand = <Part extends Component>(loader: AsyncComponentLoader<Part>): Part =>
  defineAsyncComponent({
    loader,
    onError(error, retry) {
      log('warn', 'shell/on-demand', error)
      setTimeout(retry, PAUSE)
    },
  })
