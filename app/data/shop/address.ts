import { GONE } from '../../services/endpoints/general'
import { ADDRESS } from '../../services/endpoints/shop'
import { treatGoneAsDeleted, hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { createRecordOnce } from '../general/create-once'
import { findAreaByCode, getFullAreaName } from '../general/region'

/** A delivery address of the user. */
export interface AddressRecord {
  id: number
  name: string
  mobile: string
  /** The code of the district in the region tree: twelve digits as text. */
  areaId: string
  /** The name of the province, city and district. Some records don't have it. */
  areaName?: string
  /** Street, building and door. */
  detailAddress: string
  defaultStatus: boolean
}

export type AddressFields = Omit<AddressRecord, 'id' | 'areaName'>

export const listAddresses = () => request<AddressRecord[]>({ url: ADDRESS.LIST })

/**
 * Creates an address and returns its id. If the connection breaks and the user tries again, no second address is
 * created.
 */
export const createAddress = (fields: AddressFields) =>
  createRecordOnce<AddressRecord>({
    kind: 'address',
    record: fields,
    sendCreateRequest: () => request({ url: ADDRESS.CREATE, method: 'POST', data: fields }),
    loadExistingRecords: listAddresses,
    isDuplicate: (existingAddress) =>
      existingAddress.name === fields.name &&
      existingAddress.mobile === fields.mobile &&
      String(existingAddress.areaId) === fields.areaId &&
      existingAddress.detailAddress === fields.detailAddress,
  })

/**
 * Changes some fields of an address. The backend needs the other fields too. They are requested first, because another
 * phone may have changed them.
 */
export async function changeAddress(id: number, changes: Partial<AddressFields>): Promise<ApiResponse> {
  const reply = await listAddresses()
  if (!hasSucceeded(reply)) return reply
  const address = reply.data?.find((row) => String(row.id) === String(id))
  if (!address) return { code: GONE, msg: '这个地址已被删除，请新增一个' }
  const { name, mobile, areaId, detailAddress, defaultStatus } = address
  const fields = { name, mobile, areaId, detailAddress, defaultStatus, ...changes }
  return request({ url: ADDRESS.UPDATE, method: 'PUT', data: { id, ...fields } })
}

export const deleteAddress = (id: number) =>
  treatGoneAsDeleted(request({ url: `${ADDRESS.DELETE}?id=${id}`, method: 'DELETE' }))

/** An address in the form that pages show and pass to each other. */
export interface AddressView {
  id: number
  name: string
  phone: string
  areaId: string
  /** The names of the province, city and district, such as "浙江省 杭州市 西湖区". */
  areaName: string
  detail: string
  fullAddress: string
  isDefault: boolean
  /** A label for the address. Always empty, because the backend doesn't store labels. */
  tag: string
  /** The province, city and district are empty if the backend has returned an `areaName`. */
  province: string
  city: string
  district: string
}

export async function toAddressView(record: AddressRecord): Promise<AddressView> {
  const { id, name, mobile, areaId, detailAddress, defaultStatus } = record
  const region = record.areaName ? null : await findAreaByCode(areaId)
  const areaName = record.areaName || (region && (await getFullAreaName(areaId))) || '地区未知'
  return {
    id,
    name,
    phone: mobile,
    areaId: String(areaId ?? ''),
    areaName,
    detail: detailAddress ?? '',
    fullAddress: areaName + (detailAddress ?? ''),
    isDefault: !!defaultStatus,
    tag: '',
    province: region?.province ?? '',
    city: region?.city ?? '',
    district: region?.district ?? '',
  }
}

const STORAGE_KEY = 'selectedAddress'

/**
 * Stores which address the user has selected for an order. Only the id is stored. The order page requests the address
 * itself, so that it never shows an outdated one.
 */
export const saveSelectedAddress = ({ id }: AddressView): void => storage.set(STORAGE_KEY, id)

/**
 * Returns the id of the address that the user has selected for an order, and removes it from the storage. Returns
 * undefined if there is none.
 */
export function takeSelectedAddressId(): number | undefined {
  const id = storage.get<number>(STORAGE_KEY)
  storage.remove(STORAGE_KEY)
  return id
}
