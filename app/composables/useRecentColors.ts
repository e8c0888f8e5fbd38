import { shallowRef } from 'vue'
import { storage } from '../shell/storage'

const MOST = 8

/** The colours that the user chose lately, newest first, kept on the phone under `key`. */
export function useRecentColors(key: string, most = () => MOST) {
  const recentColors = shallowRef<readonly string[]>([])

  /** Another page may have added colours under the same key. */
  function loadRecentColors(): void {
    const stored = storage.get<string[]>(key)
    if (Array.isArray(stored)) recentColors.value = stored
  }
  loadRecentColors()

  function addRecentColor(hex: string): void {
    loadRecentColors()
    const colour = hex.toUpperCase()
    recentColors.value = [colour, ...recentColors.value.filter((one) => one !== colour)].slice(0, most())
    storage.trySet(key, recentColors.value)
  }

  function clearRecentColors(): void {
    recentColors.value = []
    storage.remove(key)
  }

  return { recentColors, loadRecentColors, addRecentColor, clearRecentColors }
}
