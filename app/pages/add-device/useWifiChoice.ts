import { computed, ref, shallowRef } from 'vue'
import { loadWifiCredentials, type WifiCredentials } from '../../data/devices/new-device'
import { showToast, useAskUser } from '../../shell/overlays'
import type { WifiNetwork } from '../../shell/provisioning'
import { UNTIL_LIST_SHOWS, type Connection } from './useConnection'
import type { Pairing } from './usePairing'

export const SHORTEST_PASSWORD = 8
/** The user sees the list before the question comes. */
const UNTIL_OFFER = 300

/** Which network the device is to join, and its password. The network that the last device joined is offered first. */
export function useWifiChoice(pairing: Pairing, connection: Connection, startProvision: () => void) {
  const { state } = pairing
  const lastUsed = shallowRef<WifiCredentials>({ ssid: '', password: '' })

  const askUser = useAskUser()
  const showPasswordInput = ref(false)
  const isLastUsed = ({ name }: WifiNetwork) => !!name && name === lastUsed.value.ssid
  const isPasswordValid = computed(() => state.wifiPassword.length >= SHORTEST_PASSWORD)
  const isFilledIn = computed(
    () =>
      !!lastUsed.value.password &&
      state.wifiName === lastUsed.value.ssid &&
      state.wifiPassword === lastUsed.value.password,
  )

  connection.hearOfLists(async () => {
    lastUsed.value = await loadWifiCredentials()
    if (!lastUsed.value.password || !state.wifiList.some(isLastUsed)) return
    pairing.life.after(state.stage === 'connecting' ? UNTIL_LIST_SHOWS : UNTIL_OFFER, offerLastUsed)
  })

  async function offerLastUsed() {
    // The user was quicker.
    if (state.stage !== 'networks' || showPasswordInput.value) return
    const { ssid, password } = lastUsed.value
    const takesIt = pairing.life.hear(() => {
      if (state.stage !== 'networks') return
      showPasswordInput.value = false
      Object.assign(state, { wifiName: ssid, wifiPassword: password })
      startProvision()
    })
    const isTaken = await askUser({
      title: '检测到上次使用的WiFi',
      content: `${ssid}\n是否使用已保存的密码直接连接？`,
      icon: 'ri:key-2-line',
      confirmText: '使用上次凭证',
      cancelText: '手动选择',
    })
    if (isTaken) takesIt()
  }

  function showPasswordModal(network: WifiNetwork) {
    state.wifiName = network.name
    state.wifiPassword = isLastUsed(network) ? lastUsed.value.password : ''
    showPasswordInput.value = true
  }

  function closePasswordModal() {
    showPasswordInput.value = false
    state.wifiPassword = ''
  }

  function confirmPassword() {
    if (!showPasswordInput.value) return
    if (!state.wifiPassword) return showToast({ title: '请输入WiFi密码' })
    if (!isPasswordValid.value && !isFilledIn.value)
      return showToast({ title: 'WiFi密码错误不得少于8位', duration: 2000 })
    showPasswordInput.value = false
    startProvision()
  }

  return {
    isLastUsed,
    isPasswordValid,
    isFilledIn,
    showPasswordInput,
    showPasswordModal,
    closePasswordModal,
    confirmPassword,
  }
}
