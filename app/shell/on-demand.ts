import { defineAsyncComponent, type AsyncComponentLoader, type Component } from 'vue'
import { loadInBackground, type CodeLoader } from './load-code'
import { log } from './log'
import { reloadIfOutdated } from './offline'
import { topPage, type OpenPage } from './page-stack'

const RETRY_DELAY_MS = 3000

/** Loads code in the background. If that fails, for example without a network, it tries again until it succeeds. */
export async function loadWithRetries<Code>(load: CodeLoader<Code>): Promise<Code> {
  let page: OpenPage | undefined
  // Allows a reload of the app only on pages where the user has typed nothing that would be lost: tab pages, which have
  // no fields, and the page that was open when loading failed first.
  const mayReloadApp = () => !!page && (page === topPage() || topPage()?.definition.tab !== undefined)
  for (;;) {
    try {
      return await loadInBackground(load, mayReloadApp)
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
