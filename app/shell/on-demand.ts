import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { loadInBackground, type CodeLoader } from './load-code'
import { log } from './log'
import { reloadIfOutdated } from './offline'
import { topPage, type OpenPage } from './page-stack'

const RETRY_DELAY_MS = 3000

/** Loads code in the background. If that fails, for example without a network, it tries again until it succeeds. */
export async function loadWithRetries<Code>(load: CodeLoader<Code>): Promise<Code> {
  let page: OpenPage | undefined
  // A reload would lose what the user is typing. So it is only allowed on tab pages, which have nothing to type into,
  // and on the page that was open when loading failed first. On any other page the user may have begun to type.
  const mayReload = () => !!page && (page === topPage() || topPage()?.definition.tab !== undefined)
  for (;;) {
    try {
      return await loadInBackground(load, mayReload)
    } catch (error) {
      log('warn', 'shell/on-demand', error)
    }
    if (!page) await reloadIfOutdated()
    page ??= topPage()
    await new Promise((resolve) => setTimeout(resolve, RETRY_DELAY_MS))
  }
}

/** Defines a component whose code is loaded when it is first rendered. */
export const defineLazyComponent = <Part extends Component>(load: AsyncComponentLoader<Part>): Part =>
  defineAsyncComponent(() => loadWithRetries(load))
