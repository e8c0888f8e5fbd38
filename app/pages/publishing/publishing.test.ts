/*
 * Mounts the idea and article editors against stubbed backend replies, uses them through buttons
 * and input events, and checks what reaches the backend, the storage and the screen. A test first
 * puts drafts into `storage` and photos into `simulatedPhone`, then calls `open`, because the
 * editor looks for a draft as soon as it is set up. `open` returns functions for reading the
 * recorded requests. `storage`, `overlays` and `simulatedPhone` are shared objects, so some tests
 * reset what they changed. The category search is tested directly, without a page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { saveLoginData } from '../../services/session'
import { overlays } from '../../shell/overlays'
import { simulatedPhone } from '../../shell/simulated-phone'
import { createPhotoFile } from '../../testing/photo'
import { storage } from '../../shell/storage'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton, unmountAll } from '../../testing/mount'
import PublishArticlePage from './article/PublishArticlePage.vue'
import PublishIdeaPage from './idea/PublishIdeaPage.vue'
import { filterCategories } from './settings/category-search'

// Drafts are stored with the id of the current user, so the draft tests depend on this being user
// 1.
beforeEach(() => saveLoginData({ userId: 1, accessToken: 'a' }))
afterEach(() => void vi.unstubAllGlobals())

const ok = (data: unknown) => ({ code: 0, data })
/**
 * In milliseconds. Seven of these make 604,800,000, exactly the age at which `useDraft` stops
 * offering a draft.
 */
const DAY = 86_400_000
/**
 * Both keys must equal the ones that the pages use. Otherwise a draft stored by a test would not
 * be found.
 */
const IDEA = 'publish_idea_draft'
const ARTICLE = 'publish_article_draft'

/**
 * `replies` is spread last, so a test can replace a default reply by using the same method and
 * path.
 */
async function open(page: Component, replies: Record<string, unknown> = {}) {
  const requests = stubBackend({
    'GET /app-api/community/category/tree': ok([{ id: 7, name: '水族', type: 1 }]),
    'GET /app-api/community/discuss/recommended': ok([{ id: 1, title: '猫咪日常', partakeCount: 3 }]),
    'POST /app-api/community/post/add': ok(99),
    ...replies,
  })
  mountPage(page)
  await vi.waitUntil(() => document.querySelector('textarea'))
  // Filters at the time of the call, so a later call also sees requests that were sent in the
  // meantime.
  const sent = (path: string) => requests.filter((request) => request.path === `/app-api/${path}`)
  return { sent, posts: () => sent('community/post/add').map(({ body }) => body) }
}

const field = (label: string) => document.querySelector<HTMLTextAreaElement>(`textarea[aria-label="${label}"]`)!
/**
 * Setting `value` from a script fires no event, so the input event is dispatched by hand.
 * `isComposing` imitates a keyboard that has not completed a character yet.
 */
function write(label: string, text: string, isComposing = false) {
  const area = field(label)
  area.value = text
  area.dispatchEvent(new InputEvent('input', { isComposing }))
}
const saved = (key: string) => storage.get<Record<string, unknown>>(key)
const says = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))

test('asks before publishing an idea whose visibility is limited, and publishes it only once', async () => {
  const { posts } = await open(PublishIdeaPage)
  write('正文', ' 水清了 #开缸日记 ')
  await tapButton('发布')
  expect(overlays.toast?.title).toBe('请先选择分类')
  await says('水族')
  await tapButton('水族')
  await tapButton('更多')
  await tapButton('可见性公开可见')
  await tapButton('仅自己可见')
  await tapButton('发布')
  await says('发布后所有人都能看到')
  await tapButton('先不发布')
  // The question must be gone first. Otherwise the next check for its text could find the old one.
  await vi.waitFor(() => expect(document.body.textContent).not.toContain('发布后所有人都能看到'))
  expect(posts()).toEqual([])
  await tapButton('发布')
  await says('发布后所有人都能看到')
  await tapButton('公开发布')
  // Taps again without waiting for the reply. Sending runs through `oneAtATime`, and after the
  // success `publish` returns early because the draft is finished, so the tap further below adds
  // no post either.
  await tapButton('发布')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('发布成功'))
  await tapButton('发布')
  expect(posts()).toEqual([{ title: '', content: '水清了 #开缸日记', media: '', type: 1, categoryPath: 7 }])
  expect(saved(IDEA)).toBeUndefined()
})

test('searches all users for the people who may not see a post', async () => {
  const data = { list: [{ id: 5, username: '阿满' }] }
  await open(PublishIdeaPage, { 'GET /app-api/community/user/search': ok(data) })
  await tapButton('更多')
  await tapButton('可见性公开可见')
  await tapButton('不给谁看')
  // The user selector opens by itself, because this visibility has a list of users. `waitFor`
  // repeats the tap until the button exists.
  await vi.waitFor(() => tapButton('搜索用户'))
  const search = document.querySelector<HTMLInputElement>('input[aria-label="搜索用户"]')!
  search.value = '阿'
  search.dispatchEvent(new InputEvent('input'))
  await vi.waitFor(() => tapButton('阿满这个人很懒，什么都没写'))
  await tapButton('确定')
  await says('不给谁看 (已选1人)')
})

test('after a failed upload, uploads only the missing pictures again', async () => {
  simulatedPhone.picks = ['a.png', 'b.png'].map((name) => createPhotoFile(name))
  // One reply per request, in order: a.png succeeds, b.png fails, b.png succeeds at the second
  // attempt. A repeated upload of a.png would use up the third reply and make four requests.
  const replies = [ok('https://files/a.png'), { code: 1, msg: '存不下了' }, ok('https://files/b.png')]
  // The draft brings a category, so publishing doesn't stop to ask for one.
  storage.set(IDEA, { title: '缸', selectedCategory: 7, timestamp: Date.now() })
  const { sent, posts } = await open(PublishIdeaPage, { 'POST /app-api/infra/file/upload': () => replies.shift() })
  await says('发现草稿')
  await tapButton('恢复')
  await tapButton('图片')
  await vi.waitFor(() => expect(document.querySelectorAll('.pictures img')).toHaveLength(2))
  await tapButton('发布')
  await vi.waitFor(() => expect(overlays.toast?.title).toBe('存不下了'))
  await tapButton('发布')
  await vi.waitFor(() => expect(posts()).toHaveLength(1))
  expect(sent('infra/file/upload')).toHaveLength(3)
  const media = '[{"type":"image","url":"https://files/a.png"},{"type":"image","url":"https://files/b.png"}]'
  expect(posts()[0]).toMatchObject({ media })
})

test('checks the length of a text only after the keyboard has composed the character', async () => {
  await open(PublishIdeaPage)
  const start = '好'.repeat(140)
  write('正文', `${start}#`)
  // 140 + 14 = 154 units. If this were checked now, the text would be cut to 150, which leaves at
  // most "#mao mi ma", and the next expectation would fail.
  write('正文', `${start}#mao mi mao mi`, true)
  expect(field('正文').value).toContain('mao mi mao')
  write('正文', `${start}#猫咪`, true)
  // The composed text has 140 + 3 = 143 units, so it is within the limit and stays as it is.
  field('正文').dispatchEvent(new CompositionEvent('compositionend'))
  expect(field('正文').value).toBe(`${start}#猫咪`)
})

test.each([
  ['from six days ago', { timestamp: Date.now() - 6 * DAY }, true],
  ['from seven days ago', { timestamp: Date.now() - 7 * DAY }, false],
  ['of another user', { timestamp: Date.now(), userId: 2 }, false],
])('offers to restore a draft %s: %s', async (_, draftInfo, isOffered) => {
  storage.set(IDEA, { content: '昨天的', ...draftInfo })
  await open(PublishIdeaPage)
  // A missing question can't be waited for, so this gives the page time to show one.
  await new Promise((done) => setTimeout(done, 100))
  expect(document.body.textContent!.includes('发现草稿')).toBe(isOffered)
  // An old draft is deleted. The draft of user 2 is moved to the key `publish_idea_draft_2`, so
  // the shared key is empty in both cases.
  if (!isOffered) expect(saved(IDEA)).toBeUndefined()
})

test('keeps the earlier draft if the user discards the text, and the latest text if the app is closed', async () => {
  storage.set(IDEA, { content: '昨天的', timestamp: Date.now() })
  await open(PublishIdeaPage)
  await says('发现草稿')
  await tapButton('恢复')
  expect(field('正文').value).toBe('昨天的')
  write('正文', '今天的')
  // Waits for the automatic save, 400 ms after the change. It overwrites the stored draft, so the
  // old text below can only come from the copy that `useDraft` keeps in memory.
  await vi.waitFor(() => expect(saved(IDEA)).toMatchObject({ content: '今天的', userId: 1 }))
  await tapButton('关闭')
  await tapButton('不保存直接退出')
  expect(saved(IDEA)!.content).toBe('昨天的')

  unmountAll()
  await open(PublishIdeaPage)
  await says('发现草稿')
  await tapButton('删除草稿')
  write('正文', '刚刚')
  // The user leaves the app before the draft is saved automatically.
  simulatedPhone.hideApp()
  // Checked without waiting: hiding the app must save at once, while the timer is still running.
  expect(saved(IDEA)!.content).toBe('刚刚')
  simulatedPhone.showApp()
})

test('asks before leaving the page while a chosen photo is still being saved', async () => {
  simulatedPhone.picks = [createPhotoFile('a.png')]
  simulatedPhone.savesFiles = true
  // This promise never settles, so the photo stays in the state of being saved. No text is
  // written, so only the photo can cause the question.
  const openCache = vi.spyOn(caches, 'open').mockReturnValue(new Promise(() => {}))
  await open(PublishIdeaPage)
  await tapButton('图片')
  await vi.waitFor(() => expect(openCache).toHaveBeenCalled())
  await tapButton('关闭')
  await says('是否保存本次编辑到草稿')
  openCache.mockRestore()
  simulatedPhone.savesFiles = null
})

test('replaces a partly typed topic by the selected one, and keeps colour codes such as #fff', async () => {
  const content = '<p>底砂 #fff <span style="color: #2196f3;">#开缸</span> 用#猫</p>'
  storage.set(ARTICLE, { title: '缸', content, selectedCategory: 7, timestamp: Date.now() })
  const { posts } = await open(PublishArticlePage)
  await says('发现草稿')
  await tapButton('恢复')
  await says('底砂')
  await tapButton('话题')
  await says('#猫咪日常')
  document.querySelector<HTMLElement>('.options button')!.click()
  // One of the two spaces around the removed topic goes with it, as the expected content shows.
  await tapButton('移除话题 开缸')
  await tapButton('发布')
  await vi.waitFor(() => expect(posts()).toHaveLength(1))
  expect(posts()[0]).toMatchObject({
    content: '<p>底砂 #fff 用<span style="color: #2196f3;">#猫咪日常</span> </p>',
    media: '',
    type: 2,
  })
})

test('finds categories by name, with all categories above and below them', () => {
  const leaf = (name: string) => ({ id: name, name })
  const cats = { ...leaf('猫咪'), children: [leaf('日常'), leaf('健康')] }
  const tree = [{ ...leaf('宠物'), children: [cats, { ...leaf('狗狗'), children: [leaf('出门')] }] }, leaf('植物')]
  // Only the matching leaf stays, inside copies of its ancestors. Its sibling "日常" and the branch
  // "狗狗" are dropped.
  expect(filterCategories(tree, '健康')).toEqual([{ ...tree[0], children: [{ ...cats, children: [leaf('健康')] }] }])
  // "猫咪" matches itself, so it keeps all its children, although their names don't contain the
  // keyword.
  expect(filterCategories(tree, '猫')).toEqual([{ ...tree[0], children: [cats] }])
  expect(filterCategories(tree, '鱼')).toEqual([])
})
