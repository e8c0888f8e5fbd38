/*
 * Tests the community routes through requests to one running backend that the tests share, with
 * the exception of the restart test, which starts its own. Before each test, three sample users
 * sign in, and their tokens go into the variables that `get` and `post` calls take; a call without
 * a token is that of a guest. Expected ids and totals come from the sample data, so the tests need
 * that data in place when they begin: one deletes the owner's account, and the next uses the
 * owner's post 24 again. Most checks read the result through a second request instead of looking
 * into the store.
 */
import { beforeEach, expect, test } from 'vitest'
import { createDataDir, startBackend, startSharedBackend } from '../testing'

const backend = await startSharedBackend()
/**
 * Access tokens of three users. `me` is 小林, who has written the sample question 102 and post 24. `friend` is 周周 and
 * `stranger` is 阿满.
 */
let owner: string
let friend: string
let stranger: string
beforeEach(async () => {
  ;({ owner: owner, guest: friend, stranger } = await backend.signInSampleUsers())
})

const get = (path: string, token?: string) => backend.call(`/app-api/community/${path}`, { token })
/**
 * Differs from `get` just by the body, so the default `{}` matters: without it, a call such as
 * deleting a comment would be the same as a `get`.
 */
const post = (path: string, token: string | undefined, body: object = {}) =>
  backend.call(`/app-api/community/${path}`, { token, body })

/**
 * A valid post. Tests spread it and replace single fields, so that a refusal can be traced to the
 * replaced field.
 */
const NEW_POST = { title: '标题', content: '正文', media: '', type: 1, categoryPath: 101 }

// The requests are wrapped in functions because this table is built before `beforeEach` runs. A
// direct call here would use tokens that are still undefined.
test.each([
  ['to delete a comment of another user', () => post('comment/delete/1001', owner), '只能删除自己的评论'],
  ['to follow yourself', () => post('follow', owner, { entityType: 3, entityId: 1 }), '不能关注自己'],
  ['to accept an answer for another user', () => post('question/102/accept/211', friend), '只有提问者可以采纳回答'],
  ['to accept an answer to another question', () => post('question/102/accept/202', owner), '这个回答已被删除'],
  [
    'to answer a solved question',
    () => post('question/101/answer', owner, { content: '再试试' }),
    '问题已解决，无法回答',
  ],
  ['to join a full activity', () => post('activity/register?activityId=306', owner), '活动已满员'],
  ['to join an activity without places', () => post('activity/register?activityId=307', owner), '活动已满员'],
  ['to join an activity that is over', () => post('activity/register?activityId=303', friend), '活动已结束'],
  ['to leave a cancelled activity', () => post('activity/unregister?activityId=304', owner), '活动已取消'],
  [
    'to add a post with an invalid list of pictures',
    () => post('post/add', owner, { ...NEW_POST, media: 'x' }),
    '参数 media 不正确',
  ],
  [
    'to add a post without a category',
    () => post('post/add', owner, { ...NEW_POST, categoryPath: '' }),
    '请先选择分类',
  ],
])('refuses %s', async (_, call, reason) => {
  expect(await call()).toMatchObject({ msg: reason, data: null })
})

test('lets guests read, but not write', async () => {
  expect((await get('post/detail/21')).data).toMatchObject({ likeStatus: 0, followStatus: 0, collectedStatus: 0 })
  // The total is 12 although the page size is 10, so it must count the comments beyond the page
  // too.
  expect((await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=10')).data).toMatchObject({ total: 12 })
  // The path is part of both compared arrays so that a failure shows which route was wrong.
  for (const path of ['like', 'comment/add', 'post/add', 'report/submit', 'question/search/questions'])
    expect([path, (await post(path, undefined)).code]).toEqual([path, 401])
  // An expired token gets a 401, so that the app renews it. The user is not treated as a guest.
  expect((await get('post/detail/21', 'at_over')).code).toBe(401)
})

test('saves the signed-in user as the author, no matter what the request contains', async () => {
  // The token belongs to user 1, while the body claims user 2. The stored author must come from
  // the token.
  const { data: id } = await post('post/add', owner, { ...NEW_POST, creator: 2, userId: 2 })
  expect((await get(`post/detail/${id}`)).data.post).toMatchObject({ creator: 1, type: 1, module: 1 })
  // Here `userId` is a text, unlike the numeric `creator` in the reply, and must still match. The
  // new post is expected first in the list.
  const ownPosts = await post('post/list', undefined, { userId: '1', module: 1, pageNo: 1, pageSize: 20 })
  expect(ownPosts.data.list[0]).toMatchObject({ id, title: '标题' })
})

test('counts one like for each user, and removes the like of a comment with the second request', async () => {
  const getLikeCount = async () => (await get('post/detail/24', friend)).data.likeCount
  const likesBefore = await getLikeCount()
  // For a post, the repeated like must leave the first one in place, so the count rises by 1 and
  // not by 2 or 0. Taking it back needs `unlike`.
  for (const path of ['like', 'like']) await post(path, friend, { entityType: 1, entityId: 24, voteType: 1 })
  expect(await getLikeCount()).toBe(likesBefore + 1)
  await post('unlike', friend, { entityType: 1, entityId: 24 })
  expect(await getLikeCount()).toBe(likesBefore)

  // A page size of 20 holds all 12 comments of the post. With a smaller page, `find` could miss
  // comment 1011.
  const getComment = async () =>
    (await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=20', friend)).data.list.find(
      ({ id }: { id: number }) => id === 1011,
    )
  const { likeCount } = await getComment()
  // Collects the status and the change in likes after each tap. For a comment, `like` works as a
  // switch: the first tap gives `[1, 1]`, the second goes back to `[0, 0]`.
  const states = []
  for (let tap = 0; tap < 2; tap++) {
    await post('like', friend, { entityType: 2, entityId: 1011 })
    const currentComment = await getComment()
    states.push([currentComment.likedStatus, currentComment.likeCount - likeCount])
  }
  expect(states).toEqual([
    [1, 1],
    [0, 0],
  ])
})

test('removes the dislike of an answer when the user likes it', async () => {
  // The dislike sends its parameters in the address with an empty body, and the like sends them in
  // the body. Both forms have to work.
  const path = '?entityType=4&entityId=211&entityUserId=15'
  await post(`dislike${path}`, owner)
  await post('like', owner, { entityType: 4, entityId: 211 })
  const { data } = await post('question/102/answers', owner, { pageNo: 1, pageSize: 100 })
  expect(data.list.find(({ id }: { id: number }) => id === 211)).toMatchObject({
    likedStatus: 1,
    dislikedStatus: 0,
    dislikeCount: 0,
  })
})

test('accepts each form of a follow request, and updates lists and numbers', async () => {
  const getFollowerIds = async () =>
    (await get('followers/2?current=1&limit=100', owner)).data.map(({ id }: { id: number }) => id)
  // Each row has a path, a body and whether user 1 must then be a follower of user 2. The order
  // matters: the expected state changes from row to row, so a request without effect is noticed.
  // The last row leaves the follow in place for the check after the loop.
  const forms: [string, object, boolean][] = [
    ['follow', { entityType: 3, entityId: 2 }, true],
    ['unfollow', { entityType: 3, entityId: 2 }, false],
    ['follow', { userId: 2, follow: true }, true],
    ['follow', { userId: 2, follow: false }, false],
    ['follow', { targetUserId: '2', follow: true }, true],
  ]
  for (const [path, body, isFan] of forms) {
    await post(path, owner, body)
    expect([body, (await getFollowerIds()).includes(1)]).toEqual([body, isFan])
  }
  expect((await get('follow?targetUserId=2', owner)).data).toBe(1)
  // The number on the profile must agree with the list. The list is limited to 100, so this holds
  // only while user 2 has no more followers than that.
  const { data } = await backend.call('/app-api/member/user/getbasic?userId=2')
  expect(data.fansCount).toBe((await getFollowerIds()).length)
})

test('finds users by a part of their name or a complete number, and recommends users without a keyword', async () => {
  const searchUserIds = async (keyword: string, token?: string) =>
    (await get(`user/search?keyword=${encodeURIComponent(keyword)}`, token)).data.list.map(
      ({ id }: { id: number }) => id,
    )
  // The four words are a name, a user id, a complete mobile number and the same number without its
  // last digit. The incomplete one must find nobody.
  expect(
    await Promise.all(['汤圆', '14', '13800000014', '1380000001'].map((word) => searchUserIds(word, owner))),
  ).toEqual([[14], [14], [14], []])
  // Without a token, even the complete mobile number finds nobody.
  expect(await searchUserIds('13800000014')).toEqual([])
  // A user can be found by the same number that they see on their own page.
  const { userId, accessToken: token } = await backend.signIn('13811112222')
  const { identityId } = (await backend.call('/app-api/member/user/get', { token })).data
  // `identityId` is a text and the id in the list a number, hence the `String` on one side. The
  // search has no token, so this kind of number also works for guests.
  expect([identityId, await searchUserIds(identityId)]).toEqual([String(userId), [userId]])
  // The recommendations contain 青苔, who has no connection with 小林. They don't contain 周周, whom 小林 follows, or
  // 汤圆, who follows 小林.
  const recommended = await searchUserIds('', owner)
  // Id 1 is the searching user, who must not be recommended to themselves.
  expect([12, 1, 3, 14].map((id) => recommended.includes(id))).toEqual([true, false, false, false])
})

test('stops the search for mobile numbers after many unknown ones', async () => {
  const searchUserIds = async (keyword: string) =>
    (await get(`user/search?keyword=${keyword}`, stranger)).data.list.map(({ id }: { id: number }) => id)
  // Each round adds one new unknown number, and the known one must still be found at the start of
  // round 20, after 19 unknown ones. The repeated visits must not count: otherwise the 20 would be
  // reached after half the rounds. Adding 10 keeps the ending at two digits, from 10 to 29, so the
  // numbers stay complete.
  for (let number = 0; number < 20; number++) {
    expect(await searchUserIds('13800000014')).toEqual([14])
    // The page searches again when the user comes back to it.
    for (let visit = 0; visit < 2; visit++) expect(await searchUserIds(`139000000${number + 10}`)).toEqual([])
  }
  // After 20 different unknown numbers, a known mobile number finds nobody either, while the
  // search by user id goes on working.
  expect(await searchUserIds('13800000014')).toEqual([])
  expect(await searchUserIds('14')).toEqual([14])
})

test('counts a searched word once a day for each user', async () => {
  const getHotWords = async () => (await get('search/current-top?topN=100')).data as string[]
  const search = (word: string, token?: string) => get(`search/search?keyword=${encodeURIComponent(word)}`, token)
  // The owner searches three times and a guest twice, which makes a count of 2. The other word
  // gets 3 from three users and must rank higher. If repeats counted, the first word would have 5
  // and the order would be reversed.
  for (const token of [owner, undefined, owner, undefined, owner]) await search('水', token)
  for (const token of [owner, friend, stranger]) await search('猫', token)
  // The sample words start with counts from 220 to 360, so the two new words come last.
  expect((await getHotWords()).slice(-2)).toEqual(['猫', '水'])
})

test('gives the last free place to only one user, and hides their contact details from others', async () => {
  // Both requests are sent before either is awaited, so they compete for the one free place.
  const registrations = await Promise.all(
    [owner, stranger].map((token) => post('activity/register?activityId=305', token, { contactInfo: '微信 abc' })),
  )
  // Sorted because either user may win. The empty message of the success comes first.
  expect(registrations.map(({ msg }) => msg).sort()).toEqual(['', '活动已满员'])
  expect((await get('activity/get?id=305')).data).toMatchObject({ currentParticipants: 200, maxParticipants: 200 })
  // `Promise.all` keeps the order of its input, so the first result belongs to the owner,
  // whichever request finished earlier.
  const [winner, other] = registrations[0]!.code === 0 ? [owner, stranger] : [stranger, owner]
  const getFirstParticipant = async (token?: string) =>
    (await get('activity/participant/page?id=305&pageSize=1', token)).data.list[0]
  expect(await getFirstParticipant(winner)).toMatchObject({ contactInfo: '微信 abc' })
  // Checks that the field is absent, for another user as well as for a guest. An empty value would
  // not be enough.
  for (const token of [other, undefined]) expect(await getFirstParticipant(token)).not.toHaveProperty('contactInfo')
})

test('hides the ids of participants also after a restart', async () => {
  const dataDir = createDataDir()
  // The first backend has to stop before the second one starts with the same directory.
  await (await startBackend(dataDir)).stop()
  const restarted = await startBackend(dataDir)
  const { data } = await restarted.call('/app-api/community/activity/get?id=301')
  // Stops before the comparison, so that a failed expectation doesn't leave this backend running.
  await restarted.stop()
  // The shared backend serves as the reference: activity 301 must look the same in both.
  expect(data).toEqual((await get('activity/get?id=301')).data)
})

test('lists replies to replies below the comment, and deletes them together with it', async () => {
  const { data: id } = await post('comment/add', owner, { type: 1, postId: 24, content: '第一句' })
  const reply = { type: 1, postId: 24, content: '第二句', parentId: id, parentPath: String(id), toUserId: 1 }
  const { data: replyId } = await post('comment/add', friend, reply)
  // This replies to the reply, not to the first comment, and still has to appear in the list of
  // the first comment. User 3 can be addressed because they wrote the reply above.
  await post('comment/add', stranger, { ...reply, parentId: replyId, toUserId: 3 })
  const { data } = await get(`comment/listSubByTopLevel?topLevelId=${id}&type=1`)
  expect(data.list.map(({ toUserName }: { toUserName: string }) => toUserName)).toEqual(['小林', '周周'])
  const countComments = async () => (await get('post/detail/24')).data.post.commentCount
  const countBefore = await countComments()
  await post(`comment/delete/${id}`, owner)
  // The count includes replies: the comment and its two replies make 3.
  expect(await countComments()).toBe(countBefore - 3)
})

type CommentData = { commentTime: number; likeCount: number }
// Each function turns a comment into a number that must rise down the list. A minus sign therefore
// stands for descending order: likes of 9, 4, 4 become -9, -4, -4.
test.each([
  ['listTopLevelByPost?postId=21', 0, ({ commentTime }: CommentData) => -commentTime],
  ['listTopLevelByPost?postId=21', 1, ({ likeCount }: CommentData) => -likeCount],
  ['listSubByTopLevel?topLevelId=1001', 0, ({ commentTime }: CommentData) => commentTime],
  ['listSubByTopLevel?topLevelId=1001', 1, ({ likeCount }: CommentData) => -likeCount],
])('sorts comments from %s with sort=%i', async (path, sort, getSortValue) => {
  const { data } = await get(`comment/${path}&type=1&pageSize=50&sort=${sort}`)
  const sortValues: number[] = data.list.map(getSortValue)
  // An empty or very short list would pass the order check without proving anything.
  expect(sortValues.length).toBeGreaterThan(3)
  // `toSorted` returns a new array. With `sort`, the list would be compared with itself and the
  // test could not fail.
  expect(sortValues).toEqual(sortValues.toSorted((a, b) => a - b))
})

test('changes nothing when a comment is deleted with the id of a post', async () => {
  const getPost = async () => (await get('post/detail/24', friend)).data
  // Marks are stored by the id of their target, without its type. The favourite is set first so
  // that its loss would show if deleting a comment cleared the marks of post 24.
  await post('favourite/toggle', friend, { entityType: 1, entityId: 24 })
  const postBefore = await getPost()
  await post('comment/delete/24', stranger)
  expect(await getPost()).toEqual(postBefore)
})

test('accepts articles with up to 200,000 characters, and limits how much a user writes in a day', async () => {
  const article = { ...NEW_POST, type: 2, content: '字'.repeat(200_000) }
  // One character above the limit. The message is kept because the other refusals for size must
  // give the same one.
  const { msg } = await post('post/add', stranger, { ...article, content: `${article.content}多` })
  expect(msg).toBe('内容过长，请删减后再试')
  // These texts are short enough, but a phone would need minutes to show them.
  for (const piece of ['<b>', 'a\u05d0'])
    expect((await post('post/add', stranger, { ...article, content: piece.repeat(20_000) })).msg).toBe(msg)
  // Six articles of the full 200,000 characters must be accepted, 1,200,000 in total. They also
  // use up what this user may write in a day, which the refusals below depend on.
  for (let count = 0; count < 6; count++) expect((await post('post/add', stranger, article)).code).toBe(0)
  expect((await get(`search/search?keyword=${'a'.repeat(51)}`)).msg).toBe(msg)
  const getListedLength = async (token: string) =>
    (await post('post/list', token, { userId: 2, type: 2 })).data.list[0].content.length
  // The author gets the full text in a list, and another user gets its first 5000 characters at
  // most.
  expect([await getListedLength(stranger), await getListedLength(owner)]).toEqual([200_000, 5000])
  // The allowance is shared by posts, questions, comments and answers, so even this short text is
  // refused. The comment by another user afterwards shows that it is kept per user.
  for (const path of ['post/add', 'question/publish', 'comment/add', 'question/102/answer'])
    expect((await post(path, stranger, { ...NEW_POST, postId: 24 })).msg).toBe('今天写得太多了，请明天再来')
  expect((await post('comment/add', friend, { postId: 24, content: '我还可以' })).code).toBe(0)
})

test('deletes posts, comments and follows together with an account', async () => {
  // Gives the post a comment by somebody else, so the account is deleted while its post has a
  // reply from another user.
  await post('comment/add', friend, { type: 1, postId: 24, content: '还在吗' })
  await backend.call('/app-api/member/user/delete', { token: owner, method: 'PUT', body: {} })
  expect((await get('post/detail/24')).code).toBe(404)
  expect((await get('question/detail/102')).code).toBe(404)
  const { data } = await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=100')
  // Post 21 had 12 top-level comments, and one of them belonged to the deleted account.
  expect(data.total).toBe(11)
  expect((await get('followees/3?limit=100')).data.map(({ id }: { id: number }) => id)).not.toContain(1)
})

test('adds notices about other users, with the page that shows what they have done', async () => {
  const { data: article } = await post('post/add', owner, { ...NEW_POST, type: 2 })
  const { data: commentId } = await post('comment/add', friend, { postId: 24, content: '真好看' })
  await post('like', friend, { entityType: 1, entityId: article, voteType: 1 })
  await post('question/102/answer', friend, { content: '先测水质' })
  // Must give a notice to the friend, who is addressed, and none to the owner, although the
  // comment is on the owner's post.
  await post('comment/add', owner, { postId: 24, parentId: commentId, toUserId: 3, content: '谢谢' })
  // Several comments of one person on a post have only one notice. A like has a notice of its own.
  await post('comment/add', friend, { postId: 24, content: '再看一眼' })
  await post('like', friend, { entityType: 1, entityId: 24, voteType: 1 })
  await post('follow', friend, { entityType: 3, entityId: 1 })
  const getNoticePages = async (token: string) => {
    const path = '/app-api/system/notify-message/my-page?type=1&pageNo=1&pageSize=10'
    const { data } = await backend.call(path, { token })
    // Drops notices without a page, which this test doesn't cover.
    return data.list.map((notice: { page?: string }) => notice.page).filter(Boolean)
  }
  // Latest first. The friend's first comment came before the like of the article, yet its page is
  // listed above the answer: the second comment has moved the shared notice up.
  expect(await getNoticePages(owner)).toEqual([
    '/pagesB/user/visitor-profile/visitor-profile?userId=3',
    '/pagesE/community/detail?id=24',
    '/pagesE/community/detail?id=24',
    '/pagesE/community/question-detail?id=102',
    `/pagesE/community/forum-detail?id=${article}`,
  ])
  expect(await getNoticePages(friend)).toEqual(['/pagesE/community/detail?id=24'])
})
