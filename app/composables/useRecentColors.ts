import { shallowRef } from 'vue'
import { storage } from '../shell/storage'

const MAX_COLORS = 8

/** Stores the colours that the user has chosen last under a storage key, with the newest first. */
export function useRecentColors(storageKey: string, getMaxCount = () => MAX_COLORS) {
  const recentColors = shallowRef<readonly string[]>([])

  /** Reads the stored colours again, because another page may have added some. */
  function loadRecentColors(): void {
    const storedColors = storage.get<string[]>(storageKey)
    if (Array.isArray(storedColors)) recentColors.value = storedColors
  }
  loadRecentColors()

  function addRecentColor(hex: string): void {
    loadRecentColors()
    const newColor = hex.toUpperCase()
    recentColors.value = [newColor, ...recentColors.value.filter((color) => color !== newColor)].slice(0, getMaxCount())
    storage.trySet(storageKey, recentColors.value)
  }

  function clearRecentColors(): void {
    recentColors.value = []
    storage.remove(storageKey)
  }

  return { recentColors, loadRecentColors, addRecentColor, clearRecentColors }
}
