import { computed } from 'vue'
import { listAddresses, toAddressView, type AddressView } from '../data/shop/address'
import { createResponseCache } from '../services/response-cache'
import { useRecord } from './useRecord'

/** Loads the user's delivery addresses. */
export function useAddresses() {
  const addresses = useRecord<{ list: AddressView[] }>(
    async () => {
      const { data, ...reply } = await listAddresses()
      return { ...reply, data: data && { list: await Promise.all(data.map(toAddressView)) } }
    },
    { cache: createResponseCache('addresses'), failed: '加载地址失败' },
  )
  return { addresses, addressList: computed(() => addresses.data.value?.list ?? []) }
}
