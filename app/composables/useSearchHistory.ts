import { ref } from 'vue'
import { showToast, useAsk, type Question } from '../shell/overlays'
import { storage } from '../shell/storage'

const MOST = 10
const CLEARING: Question = { title: '提示', content: '确定要清空搜索历史吗？' }

/** The words that the user last searched for, newest first. They are kept under `key` as the JSON text of a list. */
export function useSearchHistory(key: string, clearing = CLEARING) {
  const ask = useAsk()
  const searchHistory = ref(read())

  function read(): string[] {
    try {
      const words: unknown = JSON.parse(String(storage.get(key) ?? '[]'))
      return Array.isArray(words) ? words.filter((word) => typeof word === 'string') : []
    } catch {
      return []
    }
  }
  function keep(words: string[]) {
    searchHistory.value = words
    storage.trySet(key, JSON.stringify(words))
  }

  const addToHistory = (word: string) =>
    keep([word, ...searchHistory.value.filter((other) => other !== word)].slice(0, MOST))

  async function clearHistory() {
    if (!(await ask(clearing))) return
    keep([])
    showToast({ title: '已清空', icon: 'success' })
  }
  return { searchHistory, addToHistory, clearHistory }
}
