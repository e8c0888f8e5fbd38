import { expect, test } from 'vitest'
import type { ReceivedShare } from '../../data/spaces/share'
import { addDays, formatExpiryText } from '../../data/general/time-labels'
import { matchesFilter, getRecipients, shareFilters, roundUpToSelectableDays, type OwnShare } from './shares-list'

const inDays = (days: number) => addDays(new Date(), days).getTime()

test.each([
  ['own', 1, 5, '全部 已接受'],
  ['own', 1, -5, '全部 已接受 已失效'],
  ['received', 1, -5, '全部 已失效'],
  ['own', 3, 5, '全部 待接受'],
  ['own', 3, -5, '全部 已失效'],
  ['received', 2, 5, '全部 已拒绝'],
  ['own', '0', 5, '全部 已失效'],
])(
  'a share that is %s, has status %s and expires in %i days matches the filters %s',
  (kind, shareStatus, days, expected) => {
    const share = { shareStatus, expireTime: inDays(days), ...(kind === 'own' && { petSpaceId: 4 }) }
    const matchingFilters = shareFilters.filter(({ key }) => matchesFilter(key, share as OwnShare | ReceivedShare))
    expect(matchingFilters.map(({ label }) => label).join(' ')).toBe(expected)
  },
)

test('lists each recipient once with a name, and only users for whom the share is intended', () => {
  const share = {
    shareeUsers: ['10000001', 2],
    recipients: [
      { id: 1, recipientUserId: 10000001, recipientUserName: ' ' },
      { id: 2, recipientUserId: 2, recipientUserName: '周周' },
      { id: 3, recipientUserId: '2', recipientUserName: '周周的旧名' },
      { id: 4, recipientUserId: 3, recipientUserName: '路人' },
      { id: 5, recipientUserName: '没有账号' },
      { id: 6 },
    ],
  }
  const names = getRecipients(share as unknown as OwnShare).map((recipient) => recipient.recipientUserName)
  expect(names).toEqual(['用户000001', '周周', '没有账号'])
})

test.each([
  [9999, 99_999],
  [inDays(99_999), 99_999],
  [inDays(300), 99_999],
  [inDays(20), 30],
  [inDays(7), 7],
  [inDays(1), 1],
])('selects the duration for a share that expires at %i: %i days', (expireTime, days) => {
  expect(roundUpToSelectableDays(formatExpiryText(expireTime))).toBe(days)
})
