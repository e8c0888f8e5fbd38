import { computed, reactive } from 'vue'
import { buildDraftKey } from '../services/session'
import { storage } from '../shell/storage'

/**
 * What somebody is typing somewhere. This phone keeps it, past a closed dialog, a way back or a reload, until it is
 * emptied: as a rule because it has been sent. Each name has a text of its own, and so has each user.
 */
export function useKeptText(name: () => string) {
  const key = () => buildDraftKey(name())
  const texts = reactive<Record<string, string>>({})

  return computed({
    get: () => texts[key()] ?? storage.get<string>(key()) ?? '',
    set(text) {
      texts[key()] = text
      if (text) storage.trySet(key(), text)
      else storage.remove(key())
    },
  })
}
