import { ref } from 'vue'
import { showToast, useAskUser, type Question } from '../shell/overlays'
import { storage } from '../shell/storage'

const MAX_KEYWORDS = 10
const CLEAR_QUESTION: Question = { title: '提示', content: '确定要清空搜索历史吗？' }

/** Stores the last search keywords under a storage key, as a JSON array with the newest first. */
export function useSearchHistory(storageKey: string, clearQuestion = CLEAR_QUESTION) {
  const askUser = useAskUser()
  const searchHistory = ref(readHistory())

  function readHistory(): string[] {
    try {
      const keywords: unknown = JSON.parse(String(storage.get(storageKey) ?? '[]'))
      return Array.isArray(keywords) ? keywords.filter((keyword) => typeof keyword === 'string') : []
    } catch {
      return []
    }
  }
  function saveHistory(keywords: string[]) {
    searchHistory.value = keywords
    storage.trySet(storageKey, JSON.stringify(keywords))
  }

  const addToHistory = (keyword: string) =>
    saveHistory([keyword, ...searchHistory.value.filter((item) => item !== keyword)].slice(0, MAX_KEYWORDS))

  async function clearHistory() {
    if (!(await askUser(clearQuestion))) return
    saveHistory([])
    showToast({ title: '已清空', icon: 'success' })
  }
  return { searchHistory, addToHistory, clearHistory }
}
