import { computed, watch } from 'vue'
import { useAddresses } from '../../../composables/useAddresses'
import { useAutoRefresh } from '../../../composables/useAutoRefresh'
import { takeSelectedAddressId } from '../../../data/shop/address'
import { goToPage } from '../../../services/go-to-page'
import { showToast } from '../../../shell/overlays'
import { onShow } from '../../../shell/page'
import type { OrderDraft } from './order-draft'

/**
 * Provides the delivery address of an order. It is the address that the user has selected, if it still exists.
 * Otherwise it is the default address or the first one.
 */
export function useOrderAddress(draft: OrderDraft) {
  const { addresses, addressList } = useAddresses()
  useAutoRefresh(() => addresses)
  onShow(() => void (draft.addressId = takeSelectedAddressId() ?? draft.addressId))

  const address = computed(
    () =>
      addressList.value.find(({ id }) => id === draft.addressId) ??
      addressList.value.find(({ isDefault }) => isDefault) ??
      addressList.value[0],
  )
  // Inform the user if the address changes by itself, for example because another phone has deleted the selected one.
  // Otherwise the order could go to a wrong address.
  watch(
    () => address.value?.id,
    (addressId, previousAddressId) =>
      previousAddressId && addressId && addressId !== draft.addressId && showToast({ title: '收货地址有变化，请确认' }),
  )

  /**
   * Opens the list of addresses, or an empty form if the user has no address. If the addresses could not be loaded,
   * loads them again.
   */
  function openAddressListOrForm() {
    if (address.value) return goToPage('/pagesH/address/address-list', { mode: 'select', selectedId: address.value.id })
    if (addresses.isKnown.value) return goToPage('/pagesH/address/address-form', { mode: 'add' })
    return addresses.refresh()
  }
  return { addresses, address, selectAddress: openAddressListOrForm }
}
