import { afterEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { getCategoriesWithKnowledge, getPetPage, type PetQuery } from '../pets/pet'
import { findAreaByCode, getFullAreaName } from './region'
import { getSpaceDevices } from '../spaces/space'

afterEach(() => void vi.unstubAllGlobals())

test.each<[string, () => Promise<unknown>, string]>([
  ['page 0', () => getPetPage({ pageNo: 0, pageSize: 20 }), 'pageNo 参数必需且必须 >= 1'],
  ['a page with 101 records', () => getPetPage({ pageNo: 1, pageSize: 101 }), 'pageSize 参数必需且必须在 1-100 之间'],
  ['a missing space id', () => getSpaceDevices(''), 'spaceId 参数必需'],
])('rejects %s without sending a request', async (_, ask, text) => {
  const calls = stubBackend({})
  await expect(ask()).rejects.toThrow(text)
  expect(calls).toHaveLength(0)
})

test('sends only filters that have a value, including 0', async () => {
  const calls = stubBackend({
    'GET /app-api/pet/pet/page': { code: 0 },
    'GET /app-api/pet/catatory/with-knowledge': { code: 0 },
  })
  const query = { pageNo: 1, pageSize: 100, name: '', catatoryId: 0, sex: null, isAllStatus: true }
  await getPetPage(query as PetQuery)
  await getCategoriesWithKnowledge(0)
  expect(calls.map(({ query }) => query)).toEqual([{ pageNo: '1', pageSize: '100', catatoryId: '0' }, {}])
})

test('finds a region by its code, and reads the file only once', async () => {
  const tree = [
    {
      province: '北京市',
      code: '110000',
      citys: [{ city: '北京市', code: '110100000000', areas: [{ area: '东城区', code: '110101000000' }] }],
    },
    { province: '河北省', code: '130000', citys: [{ city: '石家庄市', code: '130100000000', areas: [] }] },
  ]
  stubBackend({ 'GET /static/address/ChinaCitys.json': new TypeError('dead') })
  expect(await getFullAreaName('110000')).toBe('')
  const calls = stubBackend({ 'GET /static/address/ChinaCitys.json': tree })
  expect(await findAreaByCode(110101000000)).toEqual({
    province: '北京市',
    city: '北京市',
    district: '东城区',
    provinceCode: '110000',
    cityCode: '110100000000',
    districtCode: '110101000000',
  })
  for (const [code, name] of [
    ['110101000000', '北京市 东城区'],
    ['130100000000', '河北省 石家庄市'],
    ['110000', '北京市'],
    ['1101', ''],
  ])
    expect(await getFullAreaName(code)).toBe(name)
  expect(calls).toHaveLength(1)
})
