import { reactive } from 'vue'
import { topPage } from './page-stack'

export interface TabBarStyle {
  color: string
  selectedColor: string
  backgroundColor: string
  borderStyle: 'white' | 'black'
}

export interface Tab {
  /** Address with a leading slash. */
  page: string
  text: string
  icon: string
  selectedIcon: string
}

export const tabBar = reactive({ tabs: [] as Tab[], style: null as TabBarStyle | null })

/** Paints the tab bar; refused while the page in front is no tab page. */
export async function setTabBarStyle(style: TabBarStyle): Promise<void> {
  if (topPage()?.definition.tab === undefined) throw new Error('setTabBarStyle:fail not TabBar page')
  tabBar.style = style
}
