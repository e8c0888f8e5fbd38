import { expect, test } from 'vitest'
import { overlays, hideToast, showToast } from '../shell/overlays'
import { attempt, troubleWith } from './attempt'

test('a refusal is no success, and the user reads why, whoever knows it', async () => {
  hideToast()
  const toldBy = async (call: () => object) => {
    expect(await attempt(async () => call(), { failed: '修改失败' })).toBe(false)
    return overlays.toast?.title
  }
  expect(await toldBy(() => ({}))).toBe('修改失败')
  expect(await toldBy(() => ({ code: 1004, msg: '名称重复' }))).toBe('名称重复')
  expect(await toldBy(() => (showToast({ title: '空间已满' }), {}))).toBe('空间已满')
})

test('a dialog that tells the reason itself is not helped by a toast with the same', async () => {
  hideToast()
  const refuse = async () => (showToast({ title: '空间已满' }), {})
  expect(await troubleWith(refuse, { failed: '修改失败' })).toBe('空间已满')
  expect(overlays.toast).toBeNull()
})
