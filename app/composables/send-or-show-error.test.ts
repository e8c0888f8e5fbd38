import { expect, test } from 'vitest'
import { overlays, hideToast, showToast } from '../shell/overlays'
import { sendOrShowError, sendAndGetError } from './send-or-show-error'

test('returns false after an error, and shows its message in a toast', async () => {
  hideToast()
  const getToastAfter = async (sendRequest: () => object) => {
    expect(await sendOrShowError(async () => sendRequest(), { failed: '修改失败' })).toBe(false)
    return overlays.toast?.title
  }
  expect(await getToastAfter(() => ({}))).toBe('修改失败')
  expect(await getToastAfter(() => ({ code: 1004, msg: '名称重复' }))).toBe('名称重复')
  expect(await getToastAfter(() => (showToast({ title: '空间已满' }), {}))).toBe('空间已满')
})

test('returns the error message for a dialog, and hides a toast with the same text', async () => {
  hideToast()
  const sendRefusedRequest = async () => (showToast({ title: '空间已满' }), {})
  expect(await sendAndGetError(sendRefusedRequest, { failed: '修改失败' })).toBe('空间已满')
  expect(overlays.toast).toBeNull()
})
