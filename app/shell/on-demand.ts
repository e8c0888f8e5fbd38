import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { loadUnbidden, type Load } from './load-code'
import { log } from './log'
import { startNewerVersion } from './offline'
import { topPage, type OpenPage } from './page-stack'

const PAUSE = 3000

/**
 * Loads code that no tap has asked for. The network may be gone at that moment: the code is asked for until it is there.
 */
export async function loadInTime<Code>(load: Load<Code>): Promise<Code> {
  let page: OpenPage | undefined
  // On another page the user may have begun to write something; on a tab there is nothing to write.
  const mayStartAnew = () => !!page && (page === topPage() || topPage()?.definition.tab !== undefined)
  for (;;) {
    try {
      return await loadUnbidden(load, mayStartAnew)
    } catch (error) {
      log('warn', 'shell/on-demand', error)
    }
    if (!page) await startNewerVersion()
    page ??= topPage()
    await new Promise((done) => setTimeout(done, PAUSE))
  }
}

/** A part of a page whose code comes when it is first drawn. */
export const onDemand = <Part extends Component>(load: AsyncComponentLoader<Part>): Part =>
  defineAsyncComponent(() => loadInTime(load))
