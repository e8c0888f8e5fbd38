import { expect, test } from 'vitest'
import { findFriendId, isFriendLink } from '../../data/community/friend'
import { readCodeFromPicture } from '../../shell/code-scanner'
import { drawCard } from './card'

test.each([
  ['https://friends.test/pagesF/message/add-friend?uid=48213906', '48213906'],
  // As long as a link gets with a long host, and with an avatar that does not come.
  [`https://${'very-long-name.'.repeat(4)}test/pagesF/message/add-friend?uid=1`, '1'],
])('the code of a card can be read with the avatar on it: %s', async (qrcodeUrl, userUid) => {
  const userAvatar = '/static/nobody.png'
  const card = await drawCard({ userUid, userNickname: '名字很长'.repeat(5), userAvatar, qrcodeUrl })
  const text = await readCodeFromPicture(URL.createObjectURL(card))
  expect([text, isFriendLink(text), findFriendId(text)]).toEqual([qrcodeUrl, true, userUid])
})

test.each([
  ['add-friend?uid=12ab', '12'],
  ['add-friend?uid=x12', undefined],
  ['add-friend', undefined],
])('"%s" names %s', (text, userId) => expect(findFriendId(text)).toBe(userId))
