import { computed, reactive } from 'vue'
import { buildDraftKey } from '../services/session'
import { storage } from '../shell/storage'

/**
 * Returns the text of an input field, and stores it on the phone until it is sent. It survives a closed dialog, leaving
 * the page and a reload. Set it to "" after sending. Each name and each user has a text of its own.
 */
export function useTextDraft(getDraftName: () => string) {
  const getStorageKey = () => buildDraftKey(getDraftName())
  const texts = reactive<Record<string, string>>({})

  const readDraftText = () => texts[getStorageKey()] ?? storage.get<string>(getStorageKey()) ?? ''
  function saveDraftText(text: string) {
    texts[getStorageKey()] = text
    if (text) storage.trySet(getStorageKey(), text)
    else storage.remove(getStorageKey())
  }
  return computed({ get: readDraftText, set: saveDraftText })
}
