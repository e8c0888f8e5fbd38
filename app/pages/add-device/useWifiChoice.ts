import { computed, ref, shallowRef } from 'vue'
import { loadWifiCredentials, type WifiCredentials } from '../../data/devices/new-device'
import { showToast, useAskUser } from '../../shell/overlays'
import type { WifiNetwork } from '../../shell/provisioning'
import { LIST_DELAY_MS, type BluetoothConnection } from './useBluetoothConnection'
import type { Pairing } from './usePairing'

export const MIN_PASSWORD_LENGTH = 8
/** Delay before the saved network is offered, so that the user sees the list of networks first. */
const OFFER_DELAY_MS = 300

/**
 * Lets the user select a Wi-Fi network for the device and enter its password. First offers the network that the user's
 * last new device joined.
 */
export function useWifiChoice(pairing: Pairing, connection: BluetoothConnection, startProvision: () => void) {
  const { state } = pairing
  const lastNetwork = shallowRef<WifiCredentials>({ ssid: '', password: '' })

  const askUser = useAskUser()
  const showPasswordInput = ref(false)
  const isLastUsed = ({ name }: WifiNetwork) => !!name && name === lastNetwork.value.ssid
  const isPasswordValid = computed(() => state.wifiPassword.length >= MIN_PASSWORD_LENGTH)
  const isSavedPassword = computed(
    () =>
      !!lastNetwork.value.password &&
      state.wifiName === lastNetwork.value.ssid &&
      state.wifiPassword === lastNetwork.value.password,
  )

  async function loadAndOfferLastNetwork() {
    lastNetwork.value = await loadWifiCredentials()
    if (!lastNetwork.value.password || !state.wifiList.some(isLastUsed)) return
    pairing.scope.runAfter(state.stage === 'connecting' ? LIST_DELAY_MS : OFFER_DELAY_MS, offerLastNetwork)
  }
  connection.setNetworksListener(loadAndOfferLastNetwork)

  async function offerLastNetwork() {
    // Offers nothing if the user has already selected a network or has left the list.
    if (state.stage !== 'networks' || showPasswordInput.value) return
    const { ssid, password } = lastNetwork.value
    const joinLastNetwork = pairing.scope.ignoreAfterEnd(() => {
      if (state.stage !== 'networks') return
      showPasswordInput.value = false
      Object.assign(state, { wifiName: ssid, wifiPassword: password })
      startProvision()
    })
    const isAccepted = await askUser({
      title: '检测到上次使用的WiFi',
      content: `${ssid}\n是否使用已保存的密码直接连接？`,
      icon: 'ri:key-2-line',
      confirmText: '使用上次凭证',
      cancelText: '手动选择',
    })
    if (isAccepted) joinLastNetwork()
  }

  function showPasswordModal(network: WifiNetwork) {
    state.wifiName = network.name
    state.wifiPassword = isLastUsed(network) ? lastNetwork.value.password : ''
    showPasswordInput.value = true
  }

  function closePasswordModal() {
    showPasswordInput.value = false
    state.wifiPassword = ''
  }

  /** Checks the entered password and lets the device join the Wi-Fi. */
  function confirmPassword() {
    if (!showPasswordInput.value) return
    if (!state.wifiPassword) return showToast({ title: '请输入WiFi密码' })
    if (!isPasswordValid.value && !isSavedPassword.value)
      return showToast({ title: 'WiFi密码错误不得少于8位', duration: 2000 })
    showPasswordInput.value = false
    startProvision()
  }

  return {
    isLastUsed,
    isPasswordValid,
    isSavedPassword,
    showPasswordInput,
    showPasswordModal,
    closePasswordModal,
    confirmPassword,
  }
}
