import { createApp, type Component } from 'vue'
import App from '../app/App.vue'
import { startAppLife } from '../app/shell/app-life'
import { startPages } from '../app/shell/page-stack'
import { storage } from '../app/shell/storage'
import '../app/styles/tokens.css'
import '../app/styles/base.css'
import '../app/styles/parts.css'
import './demo.css'

/**
 * Components in their states, for whoever builds a screen. One file in `demos/` for each; its address is
 * /gallery/<name>, and `?dark` shows it dark.
 */
const demos = import.meta.glob<{ default: Component }>('./demos/*.vue')
const nameOf = (file: string) => file.slice('./demos/'.length, -'.vue'.length)

// Nobody has to agree to anything before they look at components.
storage.trySet('splash_privacy_consent_v1', 1)
document.documentElement.dataset.theme = location.search.includes('dark') ? 'dark' : 'light'
startAppLife()
void startPages(
  [
    { path: 'gallery/', title: 'Gallery', page: () => import('./Contents.vue') },
    ...Object.entries(demos).map(([file, page]) => ({ path: `gallery/${nameOf(file)}`, title: nameOf(file), page })),
  ],
  { entry: '/gallery/' },
)
createApp(App).mount('#app')
