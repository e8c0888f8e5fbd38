import { expect, test } from 'vitest'
import { findFriendId, isFriendLink } from '../../data/community/friend'
import { readCodeFromPicture } from '../../shell/code-scanner'
import { drawFriendCard } from './friend-card'

test.each([
  ['https://friends.test/pagesF/message/add-friend?uid=48213906', '48213906'],
  // A very long link, and an avatar that can't be loaded.
  [`https://${'very-long-name.'.repeat(4)}test/pagesF/message/add-friend?uid=1`, '1'],
])('draws a QR code that can be read although the avatar covers its middle: %s', async (qrcodeUrl, userUid) => {
  const userAvatar = '/static/nobody.png'
  const card = await drawFriendCard({ userUid, userNickname: '名字很长'.repeat(5), userAvatar, qrcodeUrl })
  const text = await readCodeFromPicture(URL.createObjectURL(card))
  expect([text, isFriendLink(text), findFriendId(text)]).toEqual([qrcodeUrl, true, userUid])
})

test.each([
  ['add-friend?uid=12ab', '12'],
  ['add-friend?uid=x12', undefined],
  ['add-friend', undefined],
])('the link "%s" contains the user id %s', (text, userId) => expect(findFriendId(text)).toBe(userId))
