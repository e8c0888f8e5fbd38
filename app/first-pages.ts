import type { PageRoute } from './shell/page-stack'
import type { Tab } from './shell/tab-bar'

export const ENTRY_PAGE = '/pages/splash/splash'
export const HOME_PAGE = '/pages/index/index'
export const MINE_PAGE = '/pages/profile/profile'
export const SIGN_IN_PAGE = '/pages/login/login'
export const WEB_PAGE = '/pagesB/webview/webview'

const buildTabIconPath = (name: string) => `/static/tabbar-icons/${name}.png`

export const tabs: Tab[] = [
  { page: HOME_PAGE, text: '首页', icon: buildTabIconPath('home'), selectedIcon: buildTabIconPath('home-active') },
  {
    page: MINE_PAGE,
    text: '我的',
    icon: buildTabIconPath('profile'),
    selectedIcon: buildTabIconPath('profile-active'),
  },
]

/**
 * Pages that may be needed right after the start. They are in this file, because it is loaded first. All other pages
 * are in `routes.ts`.
 */
export const firstPages: PageRoute[] = [
  {
    path: 'pages/splash/splash',
    title: '启动页',
    loadComponent: () => import('./pages/splash/SplashPage.vue'),
    quitOnBack: true,
    noBounce: true,
    noSwipeBack: true,
  },
  {
    path: 'pages/index/index',
    title: '首页',
    loadComponent: () => import('./pages/home/HomePage.vue'),
    tab: 0,
    quitOnBack: true,
    noScroll: true,
  },
  {
    path: 'pages/profile/profile',
    title: '我的',
    loadComponent: () => import('./pages/mine/MinePage.vue'),
    tab: 1,
    quitOnBack: true,
  },
  {
    path: 'pages/login/login',
    title: '登录',
    loadComponent: () => import('./pages/sign-in/SignInPage.vue'),
    noScroll: true,
    noBounce: true,
    unitBase: { width: 400, above: 600 },
  },
]
