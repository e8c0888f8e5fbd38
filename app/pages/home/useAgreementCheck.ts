import { onScopeDispose, ref } from 'vue'
import { checkConsent, submitSignInConsent } from '../../data/users/agreement'
import { hasSucceeded } from '../../services/reply'
import { getSessionNumber, isLoggedIn, onSessionEnd } from '../../services/session'
import { activateTracker } from '../../services/tracker'
import { log } from '../../shell/log'

/** Finds out whether an agreement has changed since the user's consent. */
export function useAgreementCheck() {
  /** Undefined until the dialog is needed for the first time. */
  const showAgreementModal = ref<boolean>()
  /** The answer is there, or it will not come. */
  const hasCheckedAgreements = ref(false)

  onScopeDispose(onSessionEnd(() => void (showAgreementModal.value &&= false)))

  async function checkAgreementConsent() {
    if (!isLoggedIn()) return
    const session = getSessionNumber()
    try {
      if (submitSignInConsent()) return activateTracker()
      const answers = [await checkConsent('user_agreement'), await checkConsent('privacy_agreement')]
      if (session !== getSessionNumber()) return
      if (answers.some((answer) => hasSucceeded(answer) && answer.data === false)) showAgreementModal.value = true
      else activateTracker()
    } catch (error) {
      log('warn', 'pages/home', '检查协议失败:', error)
    } finally {
      hasCheckedAgreements.value = true
    }
  }

  return { showAgreementModal, hasCheckedAgreements, checkAgreementConsent }
}
