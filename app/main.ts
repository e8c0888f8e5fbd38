import { createApp, watch } from 'vue'
import App from './App.vue'
import './styles/tokens.css'
import './styles/base.css'
import './styles/parts.css'
import './styles/opening.css'
// Every start shows these two: they travel with the first file.
import './pages/splash/SplashPage.vue'
import './pages/home/HomePage.vue'
import { ENTRY_PAGE, HOME_PAGE, firstPages, tabs } from './first-pages'
import { startServices } from './services/app-start'
import { guardFirstPage, startLoginGuard } from './services/login-guard'
import { onAppHide, onAppShow, startAppLife } from './shell/app-life'
import { log } from './shell/log'
import { keepAppOffline } from './shell/offline'
import { loadInTime } from './shell/on-demand'
import { completeRoutes, startPages, topPage } from './shell/page-stack'
import { tabBar } from './shell/tab-bar'

window.addEventListener('unhandledrejection', ({ reason }) => log('error', 'main', '未处理的错误:', reason))

tabBar.tabs = tabs
startLoginGuard()
startServices()
startAppLife()

async function loadChats() {
  const { followChats } = await import('./data/chat/chat-list')
  const { chatWebSocketManager } = await import('./services/chat-connection')
  return { followChats, chatWebSocketManager }
}

/** Nobody chats before there is a page to see and to tap. */
async function startChats() {
  const { followChats, chatWebSocketManager } = await loadInTime(loadChats)
  followChats()
  chatWebSocketManager.init()
  onAppShow(chatWebSocketManager.onAppShow)
  onAppHide(chatWebSocketManager.onAppHide)
}

async function openFirstPage() {
  // Without it pages show pictures all the same.
  import('./shell/broken-pictures').catch(() => {})
  await startPages(firstPages, {
    entry: ENTRY_PAGE,
    home: HOME_PAGE,
    moreRoutes: async () => (await import('./routes')).routes,
  })
  guardFirstPage()
  createApp(App).mount('#app')
  // Before the first tap that opens another page.
  await loadInTime(completeRoutes)
  import('./shell/full-fields').catch(() => {})
  import('./shell/storage-on-disk').then(({ keepStorageOnDisk }) => keepStorageOnDisk()).catch(() => {})
}
openFirstPage().catch((error) => log('warn', 'main', error))
setTimeout(startChats, 1000)
// The first picture stands until there is a page to see.
watch(
  () => topPage()?.drawn,
  (drawn) => drawn && document.getElementById('opening')?.remove(),
  { flush: 'post', immediate: true },
)

const prepareSpacePage = () => import('./pages/space-detail/SpaceDetailPage.vue').catch(() => {})

/**
 * By now the first pages have what they need. Next come photos that an earlier run could not send, the page that is
 * opened most and the offline copy; what does not come now comes at the next start.
 */
async function getReadyForLater() {
  void import('./data/pets/photo-uploads').then(({ resumeUploads }) => resumeUploads()).catch(() => {})
  void import('./data/general/chosen-pictures').then(({ resumePictures }) => resumePictures()).catch(() => {})
  // At the first visit its thirty files would hold up whatever a tap asks for: the worker fetches them behind all else.
  if (navigator.serviceWorker?.controller) await prepareSpacePage()
  await keepAppOffline().catch((error) => log('warn', 'main', '离线副本未能保存:', error))
  await prepareSpacePage()
}
if (import.meta.env.PROD) setTimeout(getReadyForLater, 3000)
