import { expect, test } from 'vitest'
import { storage } from '../../shell/storage'
import { getCoverUrls, formatRuntimeValue, hasOwnCover, isSharedByOtherUser, formatReading } from './space'

test.each([
  ['isInvited is set', { isInvited: false, creator: 2 }, false],
  ['isInvited is a number', { isInvited: 1 as never, creator: 1 }, true],
  ['the creator is another user', { creator: 2 }, true],
  ['the id of the creator is text', { creator: '1' }, false],
  ['the creator is missing', {}, false],
])('finds out whether the user is invited if %s', (_, space, invited) => {
  storage.set('user_info', { id: 1 })
  expect(isSharedByOtherUser(space)).toBe(invited)
})

test.each([
  ['chosen by the owner', '/files/a.jpg', '/files/b.jpg', ['/files/a.jpg', '/files/b.jpg'], true],
  ['that the owner has not changed', '/files/b.jpg', '/files/b.jpg', ['/files/b.jpg'], false],
  ['that belongs to the app', '/static/cat/1.png', '', ['/static/cat/1.png'], false],
  ['that is missing', ' null ', '', ['/static/cat/2.png'], false],
])('returns the URL of a cover %s', (_, spaceImag, defaultSpaceImg, covers, isOwn) => {
  expect(getCoverUrls({ spaceImag, defaultSpaceImg })).toEqual(covers)
  expect(hasOwnCover({ spaceImag, defaultSpaceImg })).toBe(isOwn)
})

test.each([
  [0, 0],
  [59, 59],
  [60, '1分'],
  [61, '1分1秒'],
  [3599, '59分59秒'],
  [3600, '1小时'],
  [86_399, '23小时59分'],
  [86_460, '1天'],
  [90_000, '1天1小时'],
  ['125.9', '2分5秒'],
  ['soon', 0],
])('formats a running time of %s seconds as %s', (seconds, text) => {
  expect(formatRuntimeValue({ property: 'run_time', propertyName: '运行时间', unit: 's' }, seconds)).toBe(text)
})

test.each([
  [{ property: 'temp', propertyName: '水温', value: 0, unit: '℃' }, ['水温', '0', '℃']],
  [{ property: 'tds', value: null }, ['tds', '--', '']],
  [{ property: 'run_time', propertyName: '运行时间', value: 5, unit: 'h' }, ['运行时间', '5', '']],
])('formats the reading %j', (reading, texts) => {
  expect(Object.values(formatReading(reading))).toEqual(texts)
})
