import { beforeEach, expect, test } from 'vitest'
import { sampleBackend } from '../testing'

const backend = await sampleBackend()
/** Tokens: 小林 asks the sample question 102 and has written post 24; 周周 and 阿满 have not. */
let me: string
let friend: string
let stranger: string
beforeEach(async () => {
  ;({ owner: me, guest: friend, stranger } = await backend.signInSamples())
})

const get = (path: string, token?: string) => backend.call(`/app-api/community/${path}`, { token })
const post = (path: string, token: string | undefined, body: object = {}) =>
  backend.call(`/app-api/community/${path}`, { token, body })

const WRITING = { title: '标题', content: '正文', media: '', type: 1, categoryPath: 101 }

test.each([
  ['a comment of somebody else', () => post('comment/delete/1001', me), '只能删除自己的评论'],
  ['to follow oneself', () => post('follow', me, { entityType: 3, entityId: 1 }), '不能关注自己'],
  ['to accept an answer to somebody else', () => post('question/102/accept/211', friend), '只有提问者可以采纳回答'],
  ['to accept an answer to another question', () => post('question/102/accept/202', me), '这个回答已被删除'],
  ['to answer what is solved', () => post('question/101/answer', me, { content: '再试试' }), '问题已解决，无法回答'],
  ['a place that nobody has left', () => post('activity/register?activityId=306', me), '活动已满员'],
  ['a place where there are none', () => post('activity/register?activityId=307', me), '活动已满员'],
  ['a meeting that is over', () => post('activity/register?activityId=303', friend), '活动已结束'],
  ['to leave one that was called off', () => post('activity/unregister?activityId=304', me), '活动已取消'],
  ['pictures that nobody could read', () => post('post/add', me, { ...WRITING, media: 'x' }), '参数 media 不正确'],
  ['an idea without a category', () => post('post/add', me, { ...WRITING, categoryPath: '' }), '请先选择分类'],
])('refused: %s', async (_, call, reason) => {
  expect(await call()).toMatchObject({ msg: reason, data: null })
})

test('everybody may read, and only who is signed in may write', async () => {
  expect((await get('post/detail/21')).data).toMatchObject({ likeStatus: 0, followStatus: 0, collectedStatus: 0 })
  expect((await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=10')).data).toMatchObject({ total: 12 })
  for (const path of ['like', 'comment/add', 'post/add', 'report/submit', 'question/search/questions'])
    expect([path, (await post(path, undefined)).code]).toEqual([path, 401])
  // An ended sign-in is renewed, not taken for a guest's.
  expect((await get('post/detail/21', 'at_over')).code).toBe(401)
})

test('who has written something is told by the sign-in, whatever the call says', async () => {
  const { data: id } = await post('post/add', me, { ...WRITING, creator: 2, userId: 2 })
  expect((await get(`post/detail/${id}`)).data.post).toMatchObject({ creator: 1, type: 1, module: 1 })
  const mine = await post('post/list', undefined, { userId: '1', module: 1, pageNo: 1, pageSize: 20 })
  expect(mine.data.list[0]).toMatchObject({ id, title: '标题' })
})

test('a like is one per user; for comments the same call takes it away again', async () => {
  const likes = async () => (await get('post/detail/24', friend)).data.likeCount
  const before = await likes()
  for (const path of ['like', 'like']) await post(path, friend, { entityType: 1, entityId: 24, voteType: 1 })
  expect(await likes()).toBe(before + 1)
  await post('unlike', friend, { entityType: 1, entityId: 24 })
  expect(await likes()).toBe(before)

  const comment = async () =>
    (await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=20', friend)).data.list.find(
      ({ id }: { id: number }) => id === 1011,
    )
  const { likeCount } = await comment()
  const states = []
  for (let tap = 0; tap < 2; tap++) {
    await post('like', friend, { entityType: 2, entityId: 1011 })
    const now = await comment()
    states.push([now.likedStatus, now.likeCount - likeCount])
  }
  expect(states).toEqual([
    [1, 1],
    [0, 0],
  ])
})

test('a liked answer is not disliked as well', async () => {
  const path = '?entityType=4&entityId=211&entityUserId=15'
  await post(`dislike${path}`, me)
  await post('like', me, { entityType: 4, entityId: 211 })
  const { data } = await post('question/102/answers', me, { pageNo: 1, pageSize: 100 })
  expect(data.list.find(({ id }: { id: number }) => id === 211)).toMatchObject({
    likedStatus: 1,
    dislikedStatus: 0,
    dislikeCount: 0,
  })
})

test('each form of a follow counts, and all lists and numbers tell of it', async () => {
  const fans = async () => (await get('followers/2?current=1&limit=100', me)).data.map(({ id }: { id: number }) => id)
  const forms: [string, object, boolean][] = [
    ['follow', { entityType: 3, entityId: 2 }, true],
    ['unfollow', { entityType: 3, entityId: 2 }, false],
    ['follow', { userId: 2, follow: true }, true],
    ['follow', { userId: 2, follow: false }, false],
    ['follow', { targetUserId: '2', follow: true }, true],
  ]
  for (const [path, body, isFan] of forms) {
    await post(path, me, body)
    expect([body, (await fans()).includes(1)]).toEqual([body, isFan])
  }
  expect((await get('follow?targetUserId=2', me)).data).toBe(1)
  const { data } = await backend.call('/app-api/member/user/getbasic?userId=2')
  expect(data.fansCount).toBe((await fans()).length)
})

test('people are found by a piece of their name or by a whole number, and without a word those worth knowing', async () => {
  const find = async (keyword: string, token?: string) =>
    (await get(`user/search?keyword=${encodeURIComponent(keyword)}`, token)).data.list.map(
      ({ id }: { id: number }) => id,
    )
  expect(await Promise.all(['汤圆', '14', '13800000014', '1380000001'].map((word) => find(word, me)))).toEqual([
    [14],
    [14],
    [14],
    [],
  ])
  expect(await find('13800000014')).toEqual([])
  // Whatever page one reads one's number on, others find one by it.
  const { userId, accessToken: token } = await backend.signIn('13811112222')
  const { identityId } = (await backend.call('/app-api/member/user/get', { token })).data
  expect([identityId, await find(identityId)]).toEqual([String(userId), [userId]])
  // 小林 and 青苔 have nothing to do with each other; 周周 is followed already, and 汤圆 follows 小林.
  const recommended = await find('', me)
  expect([12, 1, 3, 14].map((id) => recommended.includes(id))).toEqual([true, false, false, false])
})

test('whose number is registered is told to those who know it, not to those who try many', async () => {
  const find = async (keyword: string) =>
    (await get(`user/search?keyword=${keyword}`, stranger)).data.list.map(({ id }: { id: number }) => id)
  for (let number = 0; number < 20; number++) {
    expect(await find('13800000014')).toEqual([14])
    // The page asks again whenever it comes back.
    for (let visit = 0; visit < 2; visit++) expect(await find(`139000000${number + 10}`)).toEqual([])
  }
  expect(await find('13800000014')).toEqual([])
  expect(await find('14')).toEqual([14])
})

test('a word counts once a day for whoever looks for it, whatever comes between', async () => {
  const hot = async () => (await get('search/current-top?topN=100')).data as string[]
  const search = (word: string, token?: string) => get(`search/search?keyword=${encodeURIComponent(word)}`, token)
  for (const token of [me, undefined, me, undefined, me]) await search('水', token)
  for (const token of [me, friend, stranger]) await search('猫', token)
  expect((await hot()).slice(-2)).toEqual(['猫', '水'])
})

test('the last free place goes to one of two, and nobody reads what others wrote about themselves', async () => {
  const places = await Promise.all(
    [me, stranger].map((token) => post('activity/register?activityId=305', token, { contactInfo: '微信 abc' })),
  )
  expect(places.map(({ msg }) => msg).sort()).toEqual(['', '活动已满员'])
  expect((await get('activity/get?id=305')).data).toMatchObject({ currentParticipants: 200, maxParticipants: 200 })
  const [winner, other] = places[0]!.code === 0 ? [me, stranger] : [stranger, me]
  const first = async (token?: string) => (await get('activity/participant/page?id=305&pageSize=1', token)).data.list[0]
  expect(await first(winner)).toMatchObject({ contactInfo: '微信 abc' })
  for (const token of [other, undefined]) expect(await first(token)).not.toHaveProperty('contactInfo')
})

test('a reply to a reply stands under the comment; who deletes the comment deletes them, too', async () => {
  const { data: id } = await post('comment/add', me, { type: 1, postId: 24, content: '第一句' })
  const reply = { type: 1, postId: 24, content: '第二句', parentId: id, parentPath: String(id), toUserId: 1 }
  const { data: second } = await post('comment/add', friend, reply)
  await post('comment/add', stranger, { ...reply, parentId: second, toUserId: 3 })
  const { data } = await get(`comment/listSubByTopLevel?topLevelId=${id}&type=1`)
  expect(data.list.map(({ toUserName }: { toUserName: string }) => toUserName)).toEqual(['小林', '周周'])
  const said = async () => (await get('post/detail/24')).data.post.commentCount
  const before = await said()
  await post(`comment/delete/${id}`, me)
  expect(await said()).toBe(before - 3)
})

type Said = { commentTime: number; likeCount: number }
test.each([
  ['listTopLevelByPost?postId=21', 0, ({ commentTime }: Said) => -commentTime],
  ['listTopLevelByPost?postId=21', 1, ({ likeCount }: Said) => -likeCount],
  ['listSubByTopLevel?topLevelId=1001', 0, ({ commentTime }: Said) => commentTime],
  ['listSubByTopLevel?topLevelId=1001', 1, ({ likeCount }: Said) => -likeCount],
])('what is said, by %s with sort %i', async (path, sort, placeOf) => {
  const { data } = await get(`comment/${path}&type=1&pageSize=50&sort=${sort}`)
  const places: number[] = data.list.map(placeOf)
  expect(places.length).toBeGreaterThan(3)
  expect(places).toEqual(places.toSorted((a, b) => a - b))
})

test('who deletes a comment by the id of something else takes nothing from it', async () => {
  const post24 = async () => (await get('post/detail/24', friend)).data
  await post('favourite/toggle', friend, { entityType: 1, entityId: 24 })
  const before = await post24()
  await post('comment/delete/24', stranger)
  expect(await post24()).toEqual(before)
})

test('an article may have 200,000 characters, also Chinese ones; so long ones are soon enough for a day', async () => {
  const article = { ...WRITING, type: 2, content: '字'.repeat(200_000) }
  const { msg } = await post('post/add', stranger, { ...article, content: `${article.content}多` })
  expect(msg).toBe('内容过长，请删减后再试')
  // Short enough, but a phone would lay them out for minutes.
  for (const piece of ['<b>', 'a\u05d0'])
    expect((await post('post/add', stranger, { ...article, content: piece.repeat(20_000) })).msg).toBe(msg)
  for (let count = 0; count < 6; count++) expect((await post('post/add', stranger, article)).code).toBe(0)
  expect((await get(`search/search?keyword=${'a'.repeat(51)}`)).msg).toBe(msg)
  const listed = async (token: string) =>
    (await post('post/list', token, { userId: 2, type: 2 })).data.list[0].content.length
  expect([await listed(stranger), await listed(me)]).toEqual([200_000, 5000])
  for (const path of ['post/add', 'question/publish', 'comment/add', 'question/102/answer'])
    expect((await post(path, stranger, { ...WRITING, postId: 24 })).msg).toBe('今天写得太多了，请明天再来')
  expect((await post('comment/add', friend, { postId: 24, content: '我还可以' })).code).toBe(0)
})

test('who leaves for good takes posts, comments and follows along', async () => {
  await post('comment/add', friend, { type: 1, postId: 24, content: '还在吗' })
  await backend.call('/app-api/member/user/delete', { token: me, method: 'PUT', body: {} })
  expect((await get('post/detail/24')).code).toBe(404)
  expect((await get('question/detail/102')).code).toBe(404)
  const { data } = await get('comment/listTopLevelByPost?postId=21&type=1&pageSize=100')
  expect(data.total).toBe(11)
  expect((await get('followees/3?limit=100')).data.map(({ id }: { id: number }) => id)).not.toContain(1)
})

test('a notice of what somebody has done leads to where it can be seen', async () => {
  const { data: article } = await post('post/add', me, { ...WRITING, type: 2 })
  const { data: said } = await post('comment/add', friend, { postId: 24, content: '真好看' })
  await post('like', friend, { entityType: 1, entityId: article, voteType: 1 })
  await post('question/102/answer', friend, { content: '先测水质' })
  await post('comment/add', me, { postId: 24, parentId: said, toUserId: 3, content: '谢谢' })
  // Only the latest of a person about a page stands there; a like hides no words.
  await post('comment/add', friend, { postId: 24, content: '再看一眼' })
  await post('like', friend, { entityType: 1, entityId: 24, voteType: 1 })
  await post('follow', friend, { entityType: 3, entityId: 1 })
  const pages = async (token: string) => {
    const path = '/app-api/system/notify-message/my-page?type=1&pageNo=1&pageSize=10'
    const { data } = await backend.call(path, { token })
    return data.list.map((one: { page?: string }) => one.page).filter(Boolean)
  }
  expect(await pages(me)).toEqual([
    '/pagesB/user/visitor-profile/visitor-profile?userId=3',
    '/pagesE/community/detail?id=24',
    '/pagesE/community/detail?id=24',
    '/pagesE/community/question-detail?id=102',
    `/pagesE/community/forum-detail?id=${article}`,
  ])
  expect(await pages(friend)).toEqual(['/pagesE/community/detail?id=24'])
})
