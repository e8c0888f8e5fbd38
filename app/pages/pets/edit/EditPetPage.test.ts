import { expect, test, vi } from 'vitest'
import { createResponseCache } from '../../../services/response-cache'
import { stubBackend } from '../../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../../testing/mount'
import EditPetPage from './EditPetPage.vue'

const pet = { id: 7, name: '年糕', type: 1, catatoryId: 5, varietyId: 501, fields: { coat: '橘色', food: '鸡肉' } }
const form = ['coat', 'food'].map((field) => ({ fieldCode: field, fieldName: field, dataType: 'STRING' }))

/** The pet comes when `answer` is called. */
function open() {
  let answer!: (pet: unknown) => void
  const get = vi.fn(() => new Promise((resolve) => (answer = (data) => resolve({ code: 0, data }))))
  const calls = stubBackend({
    'GET /app-api/pet/pet/get': get,
    'GET /app-api/pet/pet/form-field': { code: 0, data: form },
    'GET /app-api/pet/catatory/page': { code: 0, data: { list: [], total: 0 } },
    'GET /app-api/pet/variety/page': { code: 0, data: { list: [], total: 0 } },
    'PUT /app-api/pet/pet/update': { code: 0 },
  })
  mountPage(EditPetPage, '/pages/test/test?id=7')
  return { calls, get, answer: (data: unknown) => answer(data) }
}

const filledIn = () => [...document.querySelectorAll<HTMLInputElement>('input[maxlength]')].map(({ value }) => value)
const isFilledIn = (...values: string[]) => vi.waitFor(() => expect(filledIn()).toEqual(values))
function type(place: number, text: string) {
  const field = document.querySelectorAll<HTMLInputElement>('input[maxlength]')[place]
  field.value = text
  field.dispatchEvent(new Event('input'))
}

test('who leaves right after "save" has saved all the same, over what another phone has changed meanwhile', async () => {
  const { calls, get, answer } = open()
  await vi.waitFor(() => expect(get).toHaveBeenCalled())
  answer(pet)
  await isFilledIn('年糕', '橘色', '鸡肉')
  type(0, '奶酪')
  type(2, '三文鱼')
  await tapButton('保存')
  await vi.waitFor(() => expect(get).toHaveBeenCalledTimes(2))
  unmountAll()
  answer({ ...pet, feature: '爱睡觉', fields: { coat: '虎斑', food: '鸡肉' } })
  await vi.waitFor(() => expect(calls.at(-1)!.method).toBe('PUT'))
  const changed = { name: '奶酪', feature: '爱睡觉', fields: { coat: '虎斑', food: '三文鱼' } }
  expect(calls.at(-1)!.body).toMatchObject(changed)
})

test('a pet that the phone knows can be changed at once; what is newer comes in where nobody has typed', async () => {
  createResponseCache('pet_7').set(pet)
  createResponseCache('pet_form_5').set(form)
  const { answer } = open()
  await isFilledIn('年糕', '橘色', '鸡肉')
  type(2, '三文鱼')
  answer({ ...pet, name: '年年', fields: { food: '牛肉' } })
  await isFilledIn('年年', '', '三文鱼')
})
