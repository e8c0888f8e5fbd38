import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubBackend } from '../../testing/backend'
import { formatAge, getPetVarietyPage } from './pet'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2025, 2, 1), toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())
afterEach(() => void vi.unstubAllGlobals())

test.each([
  ['2025-03-31', '0个月'],
  ['2024-01-31', '1岁2个月'],
  ['2023-03-15', '2岁'],
  ['2024-12-31', '3个月'],
  ['', '未知'],
])('formats the age of a pet that was born on %s as %s', (birthday, age) => expect(formatAge(birthday)).toBe(age))

test('accepts both names for the fields of a breed', async () => {
  const breed = { id: 7, name: '睫角守宫', catatoryId: 4, catatoryName: '蜥蜴', parentTable: 'geckos' }
  const breedWithOtherNames = {
    varietyId: 7,
    name: '睫角守宫',
    categoryId: 4,
    categoryName: '蜥蜴',
    knowledge: 'geckos',
  }
  stubBackend({ 'GET /app-api/pet/variety/page': { code: 0, data: { list: [breed, breedWithOtherNames], total: 2 } } })
  const { data } = await getPetVarietyPage({ pageNo: 1, pageSize: 10 })
  expect(data?.list).toEqual([breed, breed])
})
