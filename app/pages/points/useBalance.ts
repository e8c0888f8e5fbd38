import { onScopeDispose, ref } from 'vue'
import { loadUser } from '../../data/users/user'
import { succeeded } from '../../services/reply'
import { getUserInfo, onUserInfoChange, patchUserInfo } from '../../services/session'
import { log } from '../../shell/log'
import { onShow } from '../../shell/page'

const stored = () => getUserInfo<{ point?: number }>()?.point

/** The user's points: a field of the record that the phone keeps of its user. */
export function useBalance() {
  const userPoints = ref(0)
  const loadUserPoints = () => void (userPoints.value = stored() ?? 0)
  let newest = 0

  /** For when the phone cannot know them. */
  async function ask() {
    const question = ++newest
    try {
      const reply = await loadUser()
      if (question === newest && succeeded(reply) && reply.data) patchUserInfo(reply.data)
    } catch (failure) {
      log('warn', 'pages/points', failure)
    }
  }

  function change(by: number) {
    const isKnown = stored() !== undefined
    patchUserInfo({ point: userPoints.value + by })
    // An answer that is still on its way does not count the change.
    if (!isKnown) void ask()
  }

  loadUserPoints()
  if (stored() === undefined) void ask()
  onShow(loadUserPoints)
  onScopeDispose(onUserInfoChange(loadUserPoints))
  return { userPoints, change, ask }
}
export type Balance = ReturnType<typeof useBalance>
