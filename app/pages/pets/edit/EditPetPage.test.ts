import { expect, test, vi } from 'vitest'
import { createResponseCache } from '../../../services/response-cache'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../../testing/mount'
import EditPetPage from './EditPetPage.vue'

const pet = { id: 7, name: '年糕', type: 1, catatoryId: 5, varietyId: 501, fields: { coat: '橘色', food: '鸡肉' } }
const fieldDefinitions = ['coat', 'food'].map((field) => ({ fieldCode: field, fieldName: field, dataType: 'STRING' }))

/** Opens the page. The backend returns the pet when `answer` is called. */
function openEditPage() {
  let answer!: (pet: unknown) => void
  const get = vi.fn(() => new Promise((resolve) => (answer = (data) => resolve({ code: 0, data }))))
  const calls = stubBackend({
    'GET /app-api/pet/pet/get': get,
    'GET /app-api/pet/pet/form-field': { code: 0, data: fieldDefinitions },
    'GET /app-api/pet/catatory/page': { code: 0, data: { list: [], total: 0 } },
    'GET /app-api/pet/variety/page': { code: 0, data: { list: [], total: 0 } },
    'PUT /app-api/pet/pet/update': { code: 0 },
  })
  mountPage(EditPetPage, '/pages/test/test?id=7')
  return { calls, get, answer: (data: unknown) => answer(data) }
}

const getInputValues = () =>
  [...document.querySelectorAll<HTMLInputElement>('input[maxlength]')].map(({ value }) => value)
const waitForInputValues = (...values: string[]) => vi.waitFor(() => expect(getInputValues()).toEqual(values))
function typeText(index: number, text: string) {
  const field = document.querySelectorAll<HTMLInputElement>('input[maxlength]')[index]
  field.value = text
  field.dispatchEvent(new Event('input'))
}

test('saves the changes if the user leaves right after "save", and keeps changes from another phone', async () => {
  const { calls, get, answer } = openEditPage()
  await vi.waitFor(() => expect(get).toHaveBeenCalled())
  answer(pet)
  await waitForInputValues('年糕', '橘色', '鸡肉')
  typeText(0, '奶酪')
  typeText(2, '三文鱼')
  await tapButton('保存')
  await vi.waitFor(() => expect(get).toHaveBeenCalledTimes(2))
  unmountAll()
  answer({ ...pet, feature: '爱睡觉', fields: { coat: '虎斑', food: '鸡肉' } })
  await vi.waitFor(() => expect(calls.at(-1)!.method).toBe('PUT'))
  const changed = { name: '奶酪', feature: '爱睡觉', fields: { coat: '虎斑', food: '三文鱼' } }
  expect(calls.at(-1)!.body).toMatchObject(changed)
})

test('lets the user edit a cached pet at once, and later updates the fields that the user has not changed', async () => {
  createResponseCache('pet_7').setCachedData(pet)
  createResponseCache('pet_form_5').setCachedData(fieldDefinitions)
  const { answer } = openEditPage()
  await waitForInputValues('年糕', '橘色', '鸡肉')
  typeText(2, '三文鱼')
  answer({ ...pet, name: '年年', fields: { food: '牛肉' } })
  await waitForInputValues('年年', '', '三文鱼')
})
