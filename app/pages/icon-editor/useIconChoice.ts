import { ref, shallowRef } from 'vue'
import { showToast } from '../../shell/overlays'
import { storage } from '../../shell/storage'
import { copyText } from '../../shell/system'
import type { IconEntry } from './static-icons'

/** Name of the icon set that `AppIcon` uses. */
export const ICON_FONT = 'Remix'
type TabKey = typeof ICON_FONT | 'static'

export const colorOptions = ['#333333', '#007AFF', '#FF3B30', '#34C759', '#FF9500', '#AF52DE', '#FF2D92', '#5AC8FA']

const STORAGE_KEY = 'icon_configs'
const MAX_CONFIGS = 50

interface IconConfig {
  type: TabKey
  icon: IconEntry
  size: number
  color: string
  timestamp: number
}

/** Holds the selected icon with its size and colour, and creates the code that displays it. */
export function useIconChoice() {
  const activeTab = ref<TabKey>(ICON_FONT)
  /** The selected icon. The edit panel is open while there is one. */
  const selectedIcon = shallowRef<IconEntry | null>(null)
  /** The size of the selected icon in px. */
  const previewSize = ref(32)
  const previewColor = ref(colorOptions[0])
  const customColor = ref('')

  function resetPreviewSettings() {
    previewSize.value = 32
    previewColor.value = colorOptions[0]
    customColor.value = ''
  }

  function selectIcon(icon: IconEntry) {
    selectedIcon.value = icon
    resetPreviewSettings()
  }
  const closeEditPanel = () => void (selectedIcon.value = null)

  function switchTab(tab: TabKey) {
    activeTab.value = tab
    closeEditPanel()
  }

  const changeColor = (color: string) => void (previewColor.value = customColor.value = color)
  function applyCustomColor() {
    if (/^#[\da-f]{6}$/i.test(customColor.value)) previewColor.value = customColor.value
  }

  /** Returns the HTML that displays an icon with the selected size and colour. */
  function buildIconMarkup({ name, path }: IconEntry): string {
    const size = previewSize.value
    return path
      ? `<img src="${path}" alt="" style="width: ${size}px; height: ${size}px; object-fit: contain" />`
      : `<AppIcon name="ri:${name}" style="font-size: ${size}px; color: ${previewColor.value}" />`
  }

  async function copyCode() {
    try {
      await copyText(buildIconMarkup(selectedIcon.value!))
      showToast({ title: '代码已复制', icon: 'success' })
    } catch {
      showToast({ title: '复制失败' })
    }
  }

  /** Stores the selected icon with its size and colour on the phone. */
  function saveConfig() {
    const config: IconConfig = {
      type: activeTab.value,
      icon: selectedIcon.value!,
      size: previewSize.value,
      color: previewColor.value,
      timestamp: Date.now(),
    }
    const configs = [config, ...(storage.get<IconConfig[]>(STORAGE_KEY) ?? [])].slice(0, MAX_CONFIGS)
    showToast(storage.trySet(STORAGE_KEY, configs) ? { title: '配置已保存', icon: 'success' } : { title: '保存失败' })
  }

  return {
    activeTab,
    selectedIcon,
    previewSize,
    previewColor,
    customColor,
    selectIcon,
    closeEditPanel,
    switchTab,
    changeColor,
    applyCustomColor,
    copyCode,
    saveConfig,
  }
}
export type IconChoice = ReturnType<typeof useIconChoice>
