import { computed, watch } from 'vue'
import { useAddresses } from '../../../composables/useAddresses'
import { useAutoRefresh } from '../../../composables/useAutoRefresh'
import { takeSelectedAddressId } from '../../../data/shop/address'
import { goToPage } from '../../../services/go-to-page'
import { showToast } from '../../../shell/overlays'
import { onShow } from '../../../shell/page'
import type { OrderDraft } from './order-draft'

/**
 * Where an order goes: to the address that the user has chosen, while it exists; else the default one, else the first.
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
  // Once another phone has deleted the address that stood here, the order would go elsewhere unnoticed.
  watch(
    () => address.value?.id,
    (now, before) => before && now && now !== draft.addressId && showToast({ title: '收货地址有变化，请确认' }),
  )

  function selectAddress() {
    if (address.value) return goToPage('/pagesH/address/address-list', { mode: 'select', selectedId: address.value.id })
    if (addresses.isKnown.value) return goToPage('/pagesH/address/address-form', { mode: 'add' })
    return addresses.refresh()
  }
  return { addresses, address, selectAddress }
}
