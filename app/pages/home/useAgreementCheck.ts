import { onScopeDispose, ref } from 'vue'
import { getConsentStatus, sendConsentIfPending } from '../../data/users/agreement'
import { hasSucceeded } from '../../services/reply'
import { getCurrentSessionId, isLoggedIn, onSessionEnd } from '../../services/session'
import { activateTracker } from '../../services/tracker'
import { log } from '../../shell/log'

/** Checks whether the user has to agree again, because an agreement has changed since their last consent. */
export function useAgreementCheck() {
  /**
   * Whether the dialog that asks for the user's consent is visible. Undefined until the dialog is needed, so that its
   * code is not loaded earlier.
   */
  const showAgreementModal = ref<boolean>()
  /** Whether the check is finished. Also true if it has failed. */
  const hasCheckedAgreements = ref(false)

  onScopeDispose(onSessionEnd(() => void (showAgreementModal.value &&= false)))

  async function checkAgreementConsent() {
    if (!isLoggedIn()) return
    const session = getCurrentSessionId()
    try {
      if (sendConsentIfPending()) return activateTracker()
      const replies = [await getConsentStatus('user_agreement'), await getConsentStatus('privacy_agreement')]
      if (session !== getCurrentSessionId()) return
      if (replies.some((reply) => hasSucceeded(reply) && reply.data === false)) showAgreementModal.value = true
      else activateTracker()
    } catch (error) {
      log('warn', 'pages/home', '检查协议失败:', error)
    } finally {
      hasCheckedAgreements.value = true
    }
  }

  return { showAgreementModal, hasCheckedAgreements, checkAgreementConsent }
}
