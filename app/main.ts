import { createApp, watch } from 'vue'
import App from './App.vue'
import './styles/tokens.css'
import './styles/base.css'
import './styles/parts.css'
import './styles/opening.css'
import { ENTRY_PAGE, HOME_PAGE, routes, tabs } from './routes'
import { startServices } from './services/app-start'
import { guardFirstPage, startLoginGuard } from './services/login-guard'
import { startAppLife } from './shell/app-life'
import { log } from './shell/log'
import { keepAppOffline } from './shell/offline'
import { startPages, topPage } from './shell/page-stack'
import { tabBar } from './shell/tab-bar'

window.addEventListener('unhandledrejection', ({ reason }) => log('error', 'main', '未处理的错误:', reason))

tabBar.tabs = tabs
startLoginGuard()
startServices()
startAppLife()
startPages(routes, ENTRY_PAGE, HOME_PAGE)
guardFirstPage()
createApp(App).mount('#app')
// The first picture stands until there is a page to see.
watch(
  () => topPage()?.drawn,
  (drawn) => drawn && document.getElementById('opening')?.remove(),
  { flush: 'post', immediate: true },
)

if (import.meta.env.PROD) keepAppOffline()
