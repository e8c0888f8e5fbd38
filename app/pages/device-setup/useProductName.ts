import { computed, ref } from 'vue'
import { getDevice } from '../../data/devices/device'
import { getDeviceProduct } from '../../data/devices/device-management'
import { hasSucceeded } from '../../services/reply'

const DEFAULT_NAME = '智能设备'
/** A name that begins so says nothing about the device. */
const PLACEHOLDER_PATTERN = new RegExp(`^(?:${DEFAULT_NAME}|未知设备|$)`)
const SUFFIX_LENGTH = 6

/** What the device is called, to begin with after its product. What the user types stays. */
export function useProductName() {
  const deviceName = ref('')
  const productId = ref('')
  const productImageUrl = ref('')
  /** The name is about to change. */
  const isFetchingName = ref(false)
  const isNameValid = computed(() => {
    const { length } = deviceName.value.trim()
    return length >= 2 && length <= 20
  })

  /** `isNew`: several devices of one product are told apart by the end of their id. */
  async function fetchProductNameAndSetDefault(device: { deviceId: string; currentName: string; isNew: boolean }) {
    const suffix = device.isNew && device.deviceId ? `_${device.deviceId.slice(-SUFFIX_LENGTH)}` : ''
    let suggestedName = device.currentName || DEFAULT_NAME + suffix
    deviceName.value = suggestedName
    function suggestName(name: string | undefined) {
      if (!name || !PLACEHOLDER_PATTERN.test(suggestedName) || deviceName.value !== suggestedName) return
      suggestedName = deviceName.value = name + suffix
    }

    if (!productId.value && device.deviceId) {
      const reply = await getDevice(device.deviceId).catch(() => null)
      if (hasSucceeded(reply)) {
        productId.value = String(reply.data?.productId ?? '')
        suggestName(reply.data?.productName)
      }
    }
    if (productId.value) {
      isFetchingName.value = PLACEHOLDER_PATTERN.test(suggestedName) && deviceName.value === suggestedName
      const reply = await getDeviceProduct(productId.value).catch(() => null)
      if (hasSucceeded(reply)) {
        suggestName(reply.data?.name)
        productImageUrl.value = reply.data?.photoUrl ?? ''
      }
    }
    isFetchingName.value = false
  }

  return { deviceName, productId, productImageUrl, isFetchingName, isNameValid, fetchProductNameAndSetDefault }
}
