import { reactive } from 'vue'
import { topPage } from './page-stack'

export interface TabBarStyle {
  color: string
  selectedColor: string
  backgroundColor: string
  borderStyle: 'white' | 'black'
}

export interface Tab {
  /** Path of the page, with a leading slash. */
  page: string
  text: string
  icon: string
  selectedIcon: string
}

export const tabBar = reactive({ tabs: [] as Tab[], style: null as TabBarStyle | null })

/** Changes the colours of the tab bar. Rejects if the visible page is not a tab page. */
export async function setTabBarStyle(style: TabBarStyle): Promise<void> {
  if (topPage()?.definition.tab === undefined) throw new Error('setTabBarStyle:fail not TabBar page')
  tabBar.style = style
}
