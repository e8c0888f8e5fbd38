import { expect, test } from 'vitest'
import { feedback, hideToast } from '../shell/feedback'
import { attempt } from './attempt'

test('a refusal that the user has been told of already is still no success', async () => {
  hideToast()
  expect(await attempt(async () => ({}), { failed: '修改失败', refused: '' })).toBe(false)
  expect(feedback.toast).toBeNull()
  expect(await attempt(async () => ({ code: 1004, msg: '名称重复' }), { failed: '修改失败' })).toBe(false)
  expect(feedback.toast?.title).toBe('名称重复')
})
