import { expect, test } from 'vitest'
import { formatPictureError, isSameCartoonImage, getTaskPictureUrl, shortenForToast } from './picture'

test.each([
  ['["https://a/1.png","https://a/2.png"]', 'https://a/1.png'],
  ['https://a/1.png', 'https://a/1.png'],
  ['[broken', '[broken'],
  ['[]', '[]'],
  [undefined, ''],
])('returns the URL of the picture in %s: %s', (imageUrl, picture) => {
  expect(getTaskPictureUrl({ status: 'SUCCESS', imageUrl })).toBe(picture)
})

test.each([
  ['HTTPS://a.cn/files/1.png?x=1', ' /files/1.png', true],
  ['https://a.cn/files/1.png', 'https://b.cn/files/1.png', true],
  ['/files/1.png', '/files/2.png', false],
  ['', '', false],
  [undefined, undefined, false],
])('compares the pictures %s and %s (same picture: %s)', (one, other, isSame) => {
  expect(isSameCartoonImage(one, other)).toBe(isSame)
})

test.each([
  [new Error('Request TIMEOUT'), '请求超时，请稍后重试'],
  [new Error('上传失败（HTTP 503）'), '请求超时，请稍后重试'],
  [{ errMsg: 'uploadFile:fail' }, '网络波动或服务开小差，请重试'],
  [new Error("Cannot read 'undefined'"), '网络波动或服务开小差，请重试'],
  [new Error('照片里没有宠物'), '照片里没有宠物'],
])('converts the error %o to the message %s', (failure, hint) => {
  expect(formatPictureError(failure)).toBe(hint)
})

test('shortens a message to 14 characters and counts an emoji as one character', () => {
  expect(shortenForToast('一二三四五六七八九十一二三四')).toBe('一二三四五六七八九十一二三四')
  expect(shortenForToast('一二三四五六七八九十一二三🐶五')).toBe('一二三四五六七八九十一二三🐶...')
})
