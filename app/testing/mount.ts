import { createApp, h, nextTick, reactive, type App, type Component } from 'vue'
import OverlayLayer from '../components/dialogs/OverlayLayer.vue'
import PageQuestions from '../components/dialogs/PageQuestions.vue'
import { SIGN_IN_PAGE } from '../first-pages'
import PageFrame from '../shell/PageFrame.vue'
import { pageStack, startPages, type OpenPage } from '../shell/page-stack'

const mounted: App[] = []

// Vue takes no event on what it has drawn in the same millisecond, once a parent has heard of it. Only tests are so quick.
for (const type of ['click', 'input', 'change'])
  window.addEventListener(type, (event) => Object.assign(event, { _vts: Infinity }), { capture: true })

/** The content of a page that only has to be there. */
export const blankPage = async () => ({ default: () => null })

function mount(component: Component): HTMLElement {
  const host = document.createElement('div')
  document.body.append(host)
  const app = createApp(component)
  app.mount(host)
  mounted.push(app)
  return host
}

/** Draws one component. Change `props` to see it follow. */
export function mountComponent<Props extends Record<string, unknown>>(
  component: Component,
  given: Props = {} as Props,
) {
  const props = reactive({ ...given })
  let instance: unknown
  const host = mount({ render: () => h(component, { ...props, ref: (it: unknown) => (instance = it) }) })
  return { host, props, instance: instance as Record<string, (...args: never[]) => unknown> }
}

/** Opens one page as the app would, with its life and its query. */
export function mountPage(component: Component, address = '/pages/test/test') {
  const path = address.split('?')[0].slice(1)
  history.replaceState(null, '', address)
  pageStack.splice(0)
  // The end of a session leads to the sign-in page.
  const signIn = { path: SIGN_IN_PAGE.slice(1), title: '登录', page: blankPage }
  void startPages([signIn, { path, title: '测试', page: async () => ({ default: component }) }], { entry: address })
  const page: OpenPage = pageStack[0]
  mount(OverlayLayer)
  const host = mount({ render: () => h(PageFrame, { page }, () => h(PageQuestions)) })
  // As high as the screen: a list draws and loads only what is in sight.
  host.style.cssText = 'display: flex; height: 100vh'
  return { page, host }
}

/** Taps the topmost button of that name, dialogs included. */
export async function tap(name: string): Promise<void> {
  const buttons = [...document.querySelectorAll('button')]
  const button = buttons.findLast((one) => (one.ariaLabel ?? one.textContent?.trim()) === name)
  if (!button) throw new Error(`no button "${name}" among ${buttons.map((one) => one.ariaLabel ?? one.textContent)}`)
  button.click()
  await nextTick()
}

export function unmountAll(): void {
  for (const app of mounted.splice(0)) app.unmount()
  document.body.replaceChildren()
}
