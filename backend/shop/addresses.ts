import type { AddressFields, AddressRecord } from '../../app/data/shop/address'
import { ADDRESS } from '../../app/services/endpoints/shop'
import { XIAOLIN } from '../users/accounts'
import { type Area, type Input, NOT_POSSIBLE, ok, refuse, GONE } from '../core/area'
import { defineTable } from '../core/store'

interface Address extends AddressRecord {
  userId: number
}

const MOST = 20

/** Where users want their orders sent, oldest first. */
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

function fieldsOf(input: Input): AddressFields {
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

export const addresses: Area = ({ api, store }) => {
  const all = store.open(ADDRESSES)

  const find = (userId: number, input: Input) =>
    all.where('userId', userId).find(({ id }) => String(id) === input.text('id')) ?? refuse(GONE, '地址已删除')
  /** There is one default address at most. */
  function clearDefault(userId: number, { defaultStatus }: AddressFields) {
    if (!defaultStatus) return
    for (const address of all.where('userId', userId))
      if (address.defaultStatus) all.update(address.id, { defaultStatus: false })
  }

  api.get(ADDRESS.LIST, ({ user }) => ok(all.where('userId', user.id).map(({ userId: _, ...address }) => address)))

  api.post(ADDRESS.CREATE, ({ user, input }) => {
    const fields = fieldsOf(input)
    if (all.where('userId', user.id).length >= MOST) refuse(NOT_POSSIBLE, `最多保存${MOST}个收货地址`)
    clearDefault(user.id, fields)
    return ok(all.add({ ...fields, userId: user.id }).id)
  })

  api.put(ADDRESS.UPDATE, ({ user, input }) => {
    const { id, areaId, areaName } = find(user.id, input)
    const fields = fieldsOf(input)
    clearDefault(user.id, fields)
    // The name belongs to the district that it came with.
    all.update(id, { ...fields, areaName: fields.areaId === areaId ? areaName : undefined })
    return ok(true)
  })

  api.delete(ADDRESS.DELETE, ({ user, input }) => {
    all.remove(find(user.id, input).id)
    return ok(true)
  })
}
