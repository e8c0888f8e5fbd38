import { expect, test, vi } from 'vitest'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tap, unmountAll } from '../../../testing/mount'
import EditPetPage from './EditPetPage.vue'

test('who leaves right after "save" has saved all the same, over what another phone has changed meanwhile', async () => {
  const pet = { id: 7, name: '年糕', type: 1, catatoryId: 5, varietyId: 501, fields: { sex: '母', food: '鸡肉' } }
  let answer: (pet: unknown) => void
  const get = vi.fn().mockResolvedValueOnce({ code: 0, data: pet })
  const ask = (field: string) => ({ fieldCode: field, fieldName: field, dataType: 'string' })
  const calls = stubBackend({
    'GET /app-api/pet/pet/get': get,
    'GET /app-api/pet/pet/form-field': { code: 0, data: [ask('sex'), ask('food')] },
    'GET /app-api/pet/catatory/page': { code: 0, data: { list: [], total: 0 } },
    'GET /app-api/pet/variety/page': { code: 0, data: { list: [], total: 0 } },
    'PUT /app-api/pet/pet/update': { code: 0 },
  })
  mountPage(EditPetPage, '/pages/test/test?id=7')
  const fieldOf = (value: string) => [...document.querySelectorAll('input')].find((one) => one.value === value)
  for (const [before, now] of [
    ['年糕', '奶酪'],
    ['鸡肉', '三文鱼'],
  ]) {
    await vi.waitFor(() => expect(fieldOf(before)).toBeDefined())
    const field = fieldOf(before)!
    field.value = now
    field.dispatchEvent(new Event('input'))
  }
  get.mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  await tap('保存')
  await vi.waitFor(() => expect(get).toHaveBeenCalledTimes(2))
  unmountAll()
  answer!({ code: 0, data: { ...pet, feature: '爱睡觉', fields: { sex: '公', food: '鸡肉' } } })
  await vi.waitFor(() => expect(calls.at(-1)!.method).toBe('PUT'))
  const changed = { name: '奶酪', feature: '爱睡觉', fields: { sex: '公', food: '三文鱼' } }
  expect(calls.at(-1)!.body).toMatchObject(changed)
})
