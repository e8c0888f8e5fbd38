import { ADDRESS } from '../../services/endpoints/shop'
import { request } from '../../services/request'
import { createOnce } from '../general/create-once'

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

export const updateAddress = (id: number, fields: AddressFields) =>
  request({ url: ADDRESS.UPDATE, method: 'PUT', data: { id, ...fields } })

export const deleteAddress = (id: number) => request({ url: `${ADDRESS.DELETE}?id=${id}`, method: 'DELETE' })
