import { createApp } from 'vue'
import App from './App.vue'
import './styles/tokens.css'
import './styles/base.css'
import './styles/parts.css'
import { ENTRY_PAGE, routes } from './routes'
import { startAppLife } from './shell/app-life'
import { startPages } from './shell/page-stack'

startAppLife()
startPages(routes, ENTRY_PAGE)
createApp(App).mount('#app')

if (import.meta.env.PROD) {
  window.addEventListener('load', () => navigator.serviceWorker?.register('/sw.js'))
}
