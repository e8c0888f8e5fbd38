import type { AddressFields, AddressRecord } from '../../app/data/shop/address'
import { ADDRESS } from '../../app/services/endpoints/shop'
import { XIAOLIN } from '../users/accounts'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, refuse, GONE } from '../core/routes'
import { defineTable } from '../core/store'

interface Address extends AddressRecord {
  userId: number
}

const MAX_ADDRESSES = 20

/** Delivery addresses of users, oldest first. */
const ADDRESSES = defineTable<Address>('addresses', () => [
  {
    id: 1,
    userId: XIAOLIN,
    name: '小林',
    mobile: '13800005207',
    areaId: '330106000000',
    detailAddress: '翠苑街道青荷苑3幢502室',
    defaultStatus: true,
  },
  {
    id: 2,
    userId: XIAOLIN,
    name: '林小姐（前台代收）',
    mobile: '13800005207',
    areaId: '330108000000',
    areaName: '浙江省 杭州市 滨江区',
    detailAddress: '江畔路88号星禾大厦A座12层',
    defaultStatus: false,
  },
  {
    id: 3,
    userId: XIAOLIN,
    name: '林建国',
    mobile: '13900007316',
    areaId: '150521000000',
    detailAddress: '保康镇青松小区2号楼1单元301',
    defaultStatus: false,
  },
])

function readAddress(input: Input): AddressFields {
  const fields = {
    name: input.text('name'),
    mobile: input.text('mobile'),
    areaId: input.text('areaId'),
    detailAddress: input.text('detailAddress'),
    defaultStatus: input.text('defaultStatus') === 'true',
  }
  if (!fields.name || fields.name.length > 20) refuse(NOT_POSSIBLE, '收货人姓名应为1到20个字')
  if (!/^1[3-9]\d{9}$/.test(fields.mobile)) refuse(NOT_POSSIBLE, '手机号码不正确')
  if (!/^\d{12}$/.test(fields.areaId)) refuse(NOT_POSSIBLE, '请选择所在地区')
  if (!fields.detailAddress || fields.detailAddress.length > 200) refuse(NOT_POSSIBLE, '详细地址应为1到200个字')
  return fields
}

export const addresses: RouteModule = ({ api, store }) => {
  const table = store.open(ADDRESSES)

  const requireAddress = (userId: number, input: Input) =>
    table.where('userId', userId).find(({ id }) => String(id) === input.text('id')) ?? refuse(GONE, '地址已删除')
  /** Clears the previous default address of a user if the new or changed address is the default from now on. */
  function clearPreviousDefaultAddress(userId: number, { defaultStatus }: AddressFields) {
    if (!defaultStatus) return
    for (const address of table.where('userId', userId))
      if (address.defaultStatus) table.update(address.id, { defaultStatus: false })
  }

  api.get(ADDRESS.LIST, ({ user }) => ok(table.where('userId', user.id).map(({ userId: _, ...address }) => address)))

  api.post(ADDRESS.CREATE, ({ user, input }) => {
    const fields = readAddress(input)
    if (table.where('userId', user.id).length >= MAX_ADDRESSES)
      refuse(NOT_POSSIBLE, `最多保存${MAX_ADDRESSES}个收货地址`)
    clearPreviousDefaultAddress(user.id, fields)
    return ok(table.add({ ...fields, userId: user.id }).id)
  })

  api.put(ADDRESS.UPDATE, ({ user, input }) => {
    const { id, areaId, areaName } = requireAddress(user.id, input)
    const fields = readAddress(input)
    clearPreviousDefaultAddress(user.id, fields)
    // Removes the stored name of the area if the user has chosen another area.
    table.update(id, { ...fields, areaName: fields.areaId === areaId ? areaName : undefined })
    return ok(true)
  })

  api.delete(ADDRESS.DELETE, ({ user, input }) => {
    table.remove(requireAddress(user.id, input).id)
    return ok(true)
  })
}
