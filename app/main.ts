import { createApp, watch } from 'vue'
import App from './App.vue'
import './styles/tokens.css'
import './styles/base.css'
import './styles/parts.css'
import './styles/opening.css'
// Every start shows these two pages, so they are part of the first script file.
import './pages/splash/SplashPage.vue'
import './pages/home/HomePage.vue'
import { ENTRY_PAGE, HOME_PAGE, firstPages, tabs } from './first-pages'
import { startServices } from './services/app-start'
import { requireLoginForFirstPage, startLoginGuard } from './services/login-guard'
import { onAppHide, onAppShow, watchAppVisibility } from './shell/app-life'
import { log } from './shell/log'
import { enableOfflineUse } from './shell/offline'
import { loadWithRetries } from './shell/on-demand'
import { loadRemainingRoutes, startRouter, topPage } from './shell/page-stack'
import { tabBar } from './shell/tab-bar'

window.addEventListener('unhandledrejection', ({ reason }) => log('error', 'main', '未处理的错误:', reason))

tabBar.tabs = tabs
startLoginGuard()
startServices()
watchAppVisibility()

async function loadChatModules() {
  const { startChatListUpdates } = await import('./data/chat/chat-list')
  const { chatWebSocketManager } = await import('./services/chat-connection')
  return { startChatListUpdates, chatWebSocketManager }
}

/** Connects the chat. Its code is loaded only after the first page, because users can't chat before. */
async function connectChat() {
  const { startChatListUpdates, chatWebSocketManager } = await loadWithRetries(loadChatModules)
  startChatListUpdates()
  chatWebSocketManager.init()
  onAppShow(chatWebSocketManager.onAppShow)
  onAppHide(chatWebSocketManager.onAppHide)
}

async function openFirstPage() {
  // Replaces broken pictures with a drawing. The app also works without this.
  import('./shell/broken-pictures').catch(() => {})
  await startRouter(firstPages, {
    entry: ENTRY_PAGE,
    home: HOME_PAGE,
    fetchMoreRoutes: async () => (await import('./routes')).routes,
  })
  requireLoginForFirstPage()
  createApp(App).mount('#app')
  // Loads the routes of all other pages now, before the user opens one.
  await loadWithRetries(loadRemainingRoutes)
  import('./shell/paste-limit').catch(() => {})
  import('./shell/storage-backup').then(({ startStorageBackup }) => startStorageBackup()).catch(() => {})
}
openFirstPage().catch((error) => log('warn', 'main', error))
setTimeout(connectChat, 1000)
// Removes the opening picture when the first page is drawn.
watch(
  () => topPage()?.isReady,
  (isReady) => isReady && document.getElementById('opening')?.remove(),
  { flush: 'post', immediate: true },
)

const preloadSpacePage = () => import('./pages/space-detail/SpaceDetailPage.vue').catch(() => {})

/**
 * Does what can wait until the first pages have loaded: uploads photos that an earlier run could not send, loads the
 * code of the space page, which users open most, and saves the app for offline use. If something fails, the next start
 * tries it again.
 */
async function runDelayedTasks() {
  void import('./data/pets/photo-uploads').then(({ restoreUploads }) => restoreUploads()).catch(() => {})
  void import('./data/general/pending-pictures')
    .then(({ resumePendingPictures }) => resumePendingPictures())
    .catch(() => {})
  // At the first visit, the space page is not loaded yet, because its thirty files would delay the page that the user
  // opens next. The service worker loads these files first, with low priority.
  if (navigator.serviceWorker?.controller) await preloadSpacePage()
  await enableOfflineUse().catch((error) => log('warn', 'main', '离线副本未能保存:', error))
  await preloadSpacePage()
}
if (import.meta.env.PROD) setTimeout(runDelayedTasks, 3000)
