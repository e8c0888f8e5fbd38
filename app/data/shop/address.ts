import { GONE } from '../../services/endpoints/general'
import { ADDRESS } from '../../services/endpoints/shop'
import { treatGoneAsDeleted, hasSucceeded, type ApiResponse } from '../../services/reply'
import { request } from '../../services/request'
import { storage } from '../../shell/storage'
import { createOnce } from '../general/create-once'
import { findAreaByCode, getFullAreaName } from '../general/region'

/** Where orders are sent. */
export interface AddressRecord {
  id: number
  name: string
  mobile: string
  /** The district's code in the region tree, twelve digits as text. */
  areaId: string
  /** Not every record has it. */
  areaName?: string
  /** Street, building and door. */
  detailAddress: string
  defaultStatus: boolean
}

export type AddressFields = Omit<AddressRecord, 'id' | 'areaName'>

export const listAddresses = () => request<AddressRecord[]>({ url: ADDRESS.LIST })

/** Answers the new address's id. */
export const createAddress = (fields: AddressFields) =>
  createOnce<AddressRecord>({
    kind: 'address',
    record: fields,
    create: () => request({ url: ADDRESS.CREATE, method: 'POST', data: fields }),
    list: listAddresses,
    isSame: ({ name, mobile, areaId, detailAddress }) =>
      name === fields.name &&
      mobile === fields.mobile &&
      String(areaId) === fields.areaId &&
      detailAddress === fields.detailAddress,
  })

/** Changes some fields of an address. The others stay as they are by now: another phone may have edited it, too. */
export async function changeAddress(id: number, changes: Partial<AddressFields>): Promise<ApiResponse> {
  const reply = await listAddresses()
  if (!hasSucceeded(reply)) return reply
  const address = reply.data?.find((one) => String(one.id) === String(id))
  if (!address) return { code: GONE, msg: '这个地址已被删除，请新增一个' }
  const { name, mobile, areaId, detailAddress, defaultStatus } = address
  const fields = { name, mobile, areaId, detailAddress, defaultStatus, ...changes }
  return request({ url: ADDRESS.UPDATE, method: 'PUT', data: { id, ...fields } })
}

export const deleteAddress = (id: number) =>
  treatGoneAsDeleted(request({ url: `${ADDRESS.DELETE}?id=${id}`, method: 'DELETE' }))

/** An address as it is shown, and as pages hand it to each other. */
export interface AddressView {
  id: number
  name: string
  phone: string
  areaId: string
  /** "浙江省 杭州市 西湖区" */
  areaName: string
  detail: string
  fullAddress: string
  isDefault: boolean
  /** The backend keeps none. */
  tag: string
  /** Known only where the backend has not named the region itself. */
  province: string
  city: string
  district: string
}

export async function viewAddress(record: AddressRecord): Promise<AddressView> {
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

const CHOICE = 'selectedAddress'

/** Leaves the choice for the order page. It gets the id alone, and so never a text from before an edit. */
export const chooseAddress = ({ id }: AddressView): void => storage.set(CHOICE, id)

/** Hands over the choice, once; undefined when there is none. */
export function takeChosenAddress(): number | undefined {
  const id = storage.get<number>(CHOICE)
  storage.remove(CHOICE)
  return id
}
