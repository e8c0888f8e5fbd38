import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { isStuck, never, type Load } from './load-code'
import { log } from './log'
import { hasCome, hasStartedAnewFor, startAnewFor, startNewerVersion } from './offline'
import { topPage, type OpenPage } from './page-stack'

const PAUSE = 3000

/** On another page the user may have begun to write something; on a tab there is nothing to write. */
const mayStartAnew = (page: OpenPage) => page === topPage() || topPage()?.definition.tab !== undefined

/**
 * Loads code that no tap has asked for. The network may be gone at that moment: the code is asked for until it is there.
 */
export async function loadInTime<Code>(load: Load<Code>): Promise<Code> {
  // Names the files that it needs.
  const name = String(load)
  let page: OpenPage | undefined
  for (;;) {
    try {
      const code = await load()
      hasCome(name)
      return code
    } catch (error) {
      log('warn', 'shell/on-demand', error)
    }
    if (!page) {
      page = topPage()
      if (await startNewerVersion()) return never
    } else if (!hasStartedAnewFor(name) && mayStartAnew(page) && (await isStuck(load))) {
      startAnewFor(name)
      return never
    }
    await new Promise((done) => setTimeout(done, PAUSE))
  }
}

/** A part of a page whose code comes when it is first drawn. */
export const onDemand = <Part extends Component>(load: AsyncComponentLoader<Part>): Part =>
  defineAsyncComponent(() => loadInTime(load))
