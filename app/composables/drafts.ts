import { effectScope, reactive, watch } from 'vue'
import { buildDraftKey } from '../services/session'
import { findLocalFilePaths, removeLocalFile } from '../shell/files'
import { storage } from '../shell/storage'

/** Values of all drafts that were opened and not discarded, by storage key. */
const openDrafts = new Map<string, object>()
/** Storage keys of the drafts that are being sent. */
const sendingKeys = new Set<string>()

/**
 * Returns the storage key for the draft of a form. A form can have several drafts, with the keys "form", "form~",
 * "form~~" and so on: if the user opens a form again while it is being sent, they fill in a new one. Stored drafts are
 * returned first, in this order.
 */
function findDraftStorageKey(formKey: string): string {
  const storedKeys = storage.keys().filter((key) => key.replaceAll('~', '') === formKey && !sendingKeys.has(key))
  if (storedKeys.length) return storedKeys.sort()[0]
  let unusedKey = formKey
  while (sendingKeys.has(unusedKey)) unusedKey += '~'
  return unusedKey
}

/** Stores the values after each change until the draft is discarded, even if the user has left the page. */
function saveDraftAfterEachChange<Values extends object>(
  key: string,
  values: Values,
  hasContent: (values: Values) => boolean,
): void {
  function saveDraftUnlessDiscarded() {
    if (openDrafts.get(key) !== values) return
    if (hasContent(values)) storage.trySet(key, values)
    else storage.remove(key)
  }
  openDrafts.set(key, values)
  effectScope(true).run(() => watch(values, saveDraftUnlessDiscarded))
}

/**
 * Opens the draft of a form: what the user has entered and not sent yet. Drafts survive leaving the page, a reload and
 * an expired session. If there is none, the values are `initialValues`.
 */
export function openDraft<Values extends object>(
  formName: string,
  initialValues: Values,
  hasContent: (values: Values) => boolean,
) {
  const key = findDraftStorageKey(buildDraftKey(formName))
  const storedValues = storage.get<Values>(key)
  // Reuses the values of an open draft, because a photo that was chosen earlier may still be added to them.
  const openValues = openDrafts.get(key) as Values | undefined
  const values = openValues ?? (reactive({ ...initialValues, ...storedValues }) as Values)
  if (!storedValues || !hasContent(values)) Object.assign(values, initialValues)
  if (!openValues) saveDraftAfterEachChange(key, values, hasContent)

  return {
    values,
    /**
     * Makes sure that the user gets a new draft if they open the form again while it is being sent. Call the returned
     * function when sending has ended.
     */
    markDraftAsBeingSent() {
      sendingKeys.add(key)
      return () => void sendingKeys.delete(key)
    },
    /** Removes the draft and its files, because it was sent or is no longer needed. */
    discardDraft() {
      if (openDrafts.get(key) === values) {
        openDrafts.delete(key)
        storage.remove(key)
      }
      findLocalFilePaths(values).forEach(removeLocalFile)
    },
  }
}
