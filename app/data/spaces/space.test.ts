import { expect, test } from 'vitest'
import { storage } from '../../shell/storage'
import { coversOf, formatRuntimeValue, hasOwnCover, isInvited, readingText } from './space'

test.each([
  ['its own word counts', { isInvited: false, creator: 2 }, false],
  ['also as a number', { isInvited: 1 as never, creator: 1 }, true],
  ['else a creator who is somebody else', { creator: 2 }, true],
  ['ids are compared as text', { creator: '1' }, false],
  ['no creator', {}, false],
])('invited into a space: %s', (_, space, invited) => {
  storage.set('user_info', { id: 1 })
  expect(isInvited(space)).toBe(invited)
})

test.each([
  ['chosen by the owner', '/files/a.jpg', '/files/b.jpg', ['/files/a.jpg', '/files/b.jpg'], true],
  ['left as it came', '/files/b.jpg', '/files/b.jpg', ['/files/b.jpg'], false],
  ['one of the app', '/static/cat/1.png', '', ['/static/cat/1.png'], false],
  ['none', ' null ', '', ['/static/cat/2.png'], false],
])('cover %s', (_, spaceImag, defaultSpaceImg, covers, isOwn) => {
  expect(coversOf({ spaceImag, defaultSpaceImg })).toEqual(covers)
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
])('running for %s seconds reads %s', (seconds, text) => {
  expect(formatRuntimeValue({ property: 'run_time', propertyName: '运行时间', unit: 's' }, seconds)).toBe(text)
})

test.each([
  [{ property: 'temp', propertyName: '水温', value: 0, unit: '℃' }, ['水温', '0', '℃']],
  [{ property: 'tds', value: null }, ['tds', '--', '']],
  [{ property: 'run_time', propertyName: '运行时间', value: 5, unit: 'h' }, ['运行时间', '5', '']],
])('reading %j', (reading, texts) => {
  expect(Object.values(readingText(reading))).toEqual(texts)
})
