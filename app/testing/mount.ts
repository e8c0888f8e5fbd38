import { createApp, h, nextTick, reactive, type App, type Component } from 'vue'
import OverlayLayer from '../components/dialogs/OverlayLayer.vue'
import PageQuestions from '../components/dialogs/PageQuestions.vue'
import { SIGN_IN_PAGE } from '../first-pages'
import PageFrame from '../shell/PageFrame.vue'
import { pageStack, startRouter, type OpenPage } from '../shell/page-stack'

const mountedApps: App[] = []

// Vue may ignore an event on an element that it has created in the same millisecond. Only tests are that fast. Setting
// the time that Vue compares makes all events count.
for (const type of ['click', 'input', 'change'])
  window.addEventListener(type, (event) => Object.assign(event, { _vts: Infinity }), { capture: true })

/** Loads an empty page, for routes that a test needs but doesn't look at. */
export const loadBlankPage = async () => ({ default: () => null })

function mount(component: Component): HTMLElement {
  const host = document.createElement('div')
  document.body.append(host)
  const app = createApp(component)
  app.mount(host)
  mountedApps.push(app)
  return host
}

/** Mounts a component in the test page. Change the returned `props` to update the component. */
export function mountComponent<Props extends Record<string, unknown>>(
  component: Component,
  initialProps: Props = {} as Props,
) {
  const props = reactive({ ...initialProps })
  let instance: unknown
  const host = mount({ render: () => h(component, { ...props, ref: (component: unknown) => (instance = component) }) })
  return { host, props, instance: instance as Record<string, (...args: never[]) => unknown> }
}

/** Opens a component as a page of the app, so that its page hooks run and it can read the query of `fullPath`. */
export function mountPage(component: Component, fullPath = '/pages/test/test') {
  const path = fullPath.split('?')[0].slice(1)
  history.replaceState(null, '', fullPath)
  pageStack.splice(0)
  // The app opens the sign-in page when the session ends.
  const signIn = { path: SIGN_IN_PAGE.slice(1), title: '登录', loadComponent: loadBlankPage }
  void startRouter([signIn, { path, title: '测试', loadComponent: async () => ({ default: component }) }], {
    entry: fullPath,
  })
  const page: OpenPage = pageStack[0]
  mount(OverlayLayer)
  const host = mount({ render: () => h(PageFrame, { page }, () => h(PageQuestions)) })
  // The page must be as high as the screen, because lists only draw and load the rows that are visible.
  host.style.cssText = 'display: flex; height: 100vh'
  return { page, host }
}

/** Clicks the button with this label or text. If there are several, the last one counts, such as that of a dialog. */
export async function tapButton(name: string): Promise<void> {
  const buttons = [...document.querySelectorAll('button')]
  const button = buttons.findLast((element) => (element.ariaLabel ?? element.textContent?.trim()) === name)
  if (!button)
    throw new Error(`no button "${name}" among ${buttons.map((element) => element.ariaLabel ?? element.textContent)}`)
  button.click()
  await nextTick()
}

export function unmountAll(): void {
  for (const app of mountedApps.splice(0)) app.unmount()
  document.body.replaceChildren()
}
