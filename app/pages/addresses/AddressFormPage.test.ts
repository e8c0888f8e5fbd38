/*
 * Mounts the address form in edit mode on a stubbed backend and checks which request a save sends
 * and what stays on the page. The address reaches the form through the page's query, while the
 * stubbed list is what the server holds by then, so the two can differ. Each test waits for the
 * form, types into one field, taps the save button and then waits for the result.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import AddressFormPage from './AddressFormPage.vue'

// Without this, the globals stubbed in one test would still be in place in the next.
afterEach(() => void vi.unstubAllGlobals())

const LIST = 'GET /app-api/member/address/list'
const UPDATE = 'PUT /app-api/member/address/update'

const record = {
  id: 7,
  name: '小林',
  mobile: '13800005207',
  areaId: '330106000000',
  areaName: '浙江省 杭州市 西湖区',
  detailAddress: '翠苑街道1号',
  defaultStatus: true,
}

function openForm(replies: Record<string, unknown>) {
  const calls = stubBackend(replies)
  // Renames the backend's fields to those that the form reads. The default flag is left out, so
  // the form starts with false and counts it as unchanged.
  const { name, mobile: phone, areaId, detailAddress: detail } = record
  const data = { id: 7, name, phone, areaId, detail, province: '浙江省', city: '杭州市', district: '西湖区' }
  // The form is the only open page. So after saving, it is replaced by the page with this path.
  const { host } = mountPage(
    AddressFormPage,
    `/pagesH/address/address-list?mode=edit&data=${encodeURIComponent(JSON.stringify(data))}`,
  )
  const findField = (placeholder: string) => host.querySelector<HTMLInputElement>(`[placeholder^="${placeholder}"]`)!
  const typeText = (placeholder: string, text: string) => {
    findField(placeholder).value = text
    // Vue takes over typed text on the input event, so setting the value alone would leave the
    // form unchanged.
    findField(placeholder).dispatchEvent(new Event('input'))
  }
  return { calls, findField, typeText }
}

test('sends the changed fields, keeps the changes of another phone, and cleans a pasted phone number', async () => {
  // The server already has street number 2, while the form was opened with number 1.
  const { calls, findField, typeText } = openForm({
    [LIST]: { code: 0, data: [{ ...record, detailAddress: '翠苑街道2号' }] },
    [UPDATE]: { code: 0, data: true },
  })
  await vi.waitFor(() => expect(findField('请输入手机号码')).toBeTruthy())
  typeText('请输入手机号码', '+86 139 0000 7316')
  await tapButton('保存')
  await vi.waitFor(() => expect(calls.some(({ method }) => method === 'PUT')).toBe(true))
  // The untouched street and default flag must come from the server's record, and only the phone
  // number from the form.
  const { areaName: _, ...fields } = record
  expect(calls.find(({ method }) => method === 'PUT')!.body).toEqual({
    ...fields,
    mobile: '13900007316',
    detailAddress: '翠苑街道2号',
  })
})

test('creates the address again if another phone has deleted it in the meantime', async () => {
  // With an empty list, address 7 is gone when the form is saved.
  const { calls, findField, typeText } = openForm({
    [LIST]: { code: 0, data: [] },
    'POST /app-api/member/address/create': { code: 0, data: 8 },
  })
  await vi.waitFor(() => expect(findField('请输入收货人')).toBeTruthy())
  typeText('请输入收货人', '林小姐')
  await tapButton('保存')
  // The name was typed and the street was not, so finding both shows that more than the changed
  // field is sent.
  const newAddress = { name: '林小姐', detailAddress: record.detailAddress }
  await vi.waitFor(() => expect(calls.find(({ method }) => method === 'POST')?.body).toMatchObject(newAddress))
})

test('shows the reason and keeps the form if the backend refuses the address', async () => {
  const { findField, typeText } = openForm({
    [LIST]: { code: 0, data: [record] },
    [UPDATE]: { code: 400, msg: '该地区暂不配送' },
  })
  await vi.waitFor(() => expect(findField('请输入收货人')).toBeTruthy())
  typeText('请输入收货人', '林小姐')
  await tapButton('保存')
  await vi.waitFor(() => expect(document.body.textContent).toContain('该地区暂不配送'))
  expect(document.body.textContent).not.toContain('保存成功')
  expect(findField('请输入收货人').value).toBe('林小姐')
  // The draft of address 7 must survive a refused save, or the typed text would be lost.
  expect(storage.keys().some((key) => key.endsWith('address_7'))).toBe(true)
})
