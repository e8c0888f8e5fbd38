import { createApp, type Component } from 'vue'
import App from '../app/App.vue'
import { watchAppVisibility } from '../app/shell/app-life'
import { startRouter } from '../app/shell/page-stack'
import { storage } from '../app/shell/storage'
import '../app/styles/tokens.css'
import '../app/styles/base.css'
import '../app/styles/parts.css'
import './demo.css'

/**
 * The gallery shows the components of the app in all their states. Each file in `demos/` is a page with the URL
 * /gallery/<name>. Add `?dark` to see it in dark mode.
 */
const demos = import.meta.glob<{ default: Component }>('./demos/*.vue')
const getDemoName = (file: string) => file.slice('./demos/'.length, -'.vue'.length)

// Accepts the privacy policy, so that the app doesn't ask for it here.
storage.trySet('splash_privacy_consent_v1', 1)
document.documentElement.dataset.theme = location.search.includes('dark') ? 'dark' : 'light'
watchAppVisibility()
void startRouter(
  [
    { path: 'gallery/', title: 'Gallery', loadComponent: () => import('./Contents.vue') },
    ...Object.entries(demos).map(([file, page]) => ({
      path: `gallery/${getDemoName(file)}`,
      title: getDemoName(file),
      loadComponent: page,
    })),
  ],
  { entry: '/gallery/' },
)
createApp(App).mount('#app')
