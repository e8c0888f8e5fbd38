import { computed, ref } from 'vue'
import { getDevice } from '../../data/devices/device'
import { getDeviceProduct } from '../../data/devices/device-management'
import { hasSucceeded } from '../../services/reply'

const DEFAULT_NAME = '智能设备'
/** Matches names that say nothing about the device. They are replaced by the name of the product. */
const PLACEHOLDER_PATTERN = new RegExp(`^(?:${DEFAULT_NAME}|未知设备|$)`)
const SUFFIX_LENGTH = 6

/** The name of a device. At first it is the name of its product. A name that the user has entered is never replaced. */
export function useProductName() {
  const deviceName = ref('')
  const productId = ref('')
  const productImageUrl = ref('')
  /** Whether the name of the product is loading, which will replace the current name. */
  const isFetchingName = ref(false)
  const isNameValid = computed(() => {
    const { length } = deviceName.value.trim()
    return length >= 2 && length <= 20
  })

  /**
   * Loads the product and suggests its name for the device. For a new device it adds the end of the device id, because
   * the user may have several devices of this product.
   */
  async function fetchProductNameAndSetDefault(device: { deviceId: string; currentName: string; isNew: boolean }) {
    const suffix = device.isNew && device.deviceId ? `_${device.deviceId.slice(-SUFFIX_LENGTH)}` : ''
    let suggestedName = device.currentName || DEFAULT_NAME + suffix
    deviceName.value = suggestedName
    function replacePlaceholderName(productName: string | undefined) {
      if (!productName || !PLACEHOLDER_PATTERN.test(suggestedName) || deviceName.value !== suggestedName) return
      suggestedName = deviceName.value = productName + suffix
    }

    if (!productId.value && device.deviceId) {
      const reply = await getDevice(device.deviceId).catch(() => null)
      if (hasSucceeded(reply)) {
        productId.value = String(reply.data?.productId ?? '')
        replacePlaceholderName(reply.data?.productName)
      }
    }
    if (productId.value) {
      isFetchingName.value = PLACEHOLDER_PATTERN.test(suggestedName) && deviceName.value === suggestedName
      const reply = await getDeviceProduct(productId.value).catch(() => null)
      if (hasSucceeded(reply)) {
        replacePlaceholderName(reply.data?.name)
        productImageUrl.value = reply.data?.photoUrl ?? ''
      }
    }
    isFetchingName.value = false
  }

  return { deviceName, productId, productImageUrl, isFetchingName, isNameValid, fetchProductNameAndSetDefault }
}
