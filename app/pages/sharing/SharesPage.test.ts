import { beforeEach, expect, test, vi } from 'vitest'
import { hideToast } from '../../shell/overlays'
import { guardNavigation } from '../../shell/page-stack'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import SharesPage from './SharesPage.vue'

const SPACE = '/app-api/pet/space'
const DAY = 86_400_000
const own = {
  id: 7,
  petSpaceId: 4,
  shareType: 'ACCOUNT',
  shareCode: 'a',
  shareStatus: 1,
  expireTime: Date.now() + 20 * DAY,
  createTime: new Date(2026, 11, 5, 9, 3).getTime(),
  excludeItems: [{ objectId: '20', objectType: 2 }],
  shareeUsers: [3],
  recipients: [{ id: '7-3', recipientUserId: 3, recipientUserName: '周周', acceptStatus: 1 }],
}
const received = {
  shareId: 8,
  shareCode: 'b/c',
  sharerUserName: '阿满',
  spaceId: 9,
  spaceName: '六尺缸',
  expireTime: 9999,
  createTime: Date.now() - 3 * 3_600_000,
  recipientStatus: 3,
  shareStatus: 3,
  recipientId: '8-1',
}
const devices = ['19', '20'].map((objectId) => ({ objectType: 2, objectId, objectName: `设备${objectId}` }))

/** Where the page wanted to go; nothing else opens here. */
const went: string[] = []
guardNavigation((_, url) => went.push(url) < 0)
beforeEach(hideToast)

function open(query = '', answers: Record<string, unknown> = {}) {
  const calls = stubBackend({
    [`GET ${SPACE}/share/list`]: { code: 0, data: [own, { ...own, id: 6, recipients: [] }] },
    [`GET ${SPACE}/received_share/list`]: { code: 0, data: [received] },
    [`GET ${SPACE}/get`]: { code: 0, data: { id: 4, name: '客厅鱼缸', type: 1 } },
    [`GET ${SPACE}/getbind`]: { code: 0, data: devices },
    [`POST ${SPACE}/share/info/7`]: { code: 0, data: { devices: [{ deviceId: '19' }] } },
    ...answers,
  })
  mountPage(SharesPage, `/pages/test/test${query}`)
  return {
    seen: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    asked: (path: string) => calls.filter((call) => call.path.endsWith(path)),
  }
}
/** The dialog's button: the last one of that name. */
const confirm = tapButton

test('shares are listed with what is granted to whom; each space is asked for once', async () => {
  const { seen, asked } = open()
  await seen('创建于: 2026年12月5日 09:03')
  const [first, second, invitation] = [...document.querySelectorAll('article')].map((one) => one.textContent)
  expect(first).toContain('周周')
  expect(first).toContain('设备19')
  expect(first).not.toContain('设备20')
  expect(second).toContain('没有被分享者')
  expect(invitation).toContain('过期时间：永久有效')
  expect(asked('/space/get')).toHaveLength(1)
  expect([...document.querySelectorAll('.chip[aria-pressed]')].map((chip) => chip.textContent)).toEqual([
    '全部3',
    '已接受2',
    '待接受1',
    '已拒绝',
    '已失效',
  ])
})

test.each([
  ['撤销', '撤销', 'revoke/7', { shareId: 7, reportId: '7-3' }, '已撤销分享'],
  ['删除邀请', '删除', 'delete/8', { shareId: 8, reportId: '8-1' }, '已删除该分享'],
  ['接受', '确定', 'accept/b%2Fc', {}, '已加入空间'],
  ['拒绝', '确定', 'accept/b%2Fc', {}, '已拒绝'],
])('"%s" asks first, says why it is refused and names what it is about', async (button, deed, path, body, told) => {
  let isAllowed = false
  const { seen, asked } = open('', {
    [`POST ${SPACE}/share/${path}`]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '分享已不存在' }),
  })
  await seen('阿满')
  await tapButton(button)
  expect(asked(path)).toEqual([])
  await confirm(deed)
  await seen('分享已不存在')
  isAllowed = true
  await confirm(deed)
  await seen(told)
  expect(asked(path)[1].body).toEqual(body)
})

test('the editor begins with what holds, saves only what the backend has taken, and shares nothing unseen', async () => {
  let isAllowed = false
  let inSpace = devices
  const { seen, asked } = open('', {
    [`GET ${SPACE}/getbind`]: () => ({ code: 0, data: inSpace }),
    [`POST ${SPACE}/share/edit`]: () => (isAllowed ? { code: 0 } : { code: 400, msg: '分享已过期' }),
  })
  await seen('周周')
  document.querySelector<HTMLElement>('[aria-label=编辑]')!.click()
  await seen('编辑分享')
  const sheet = document.querySelector('[role=dialog]')!
  const switches = [...sheet.querySelectorAll<HTMLInputElement>('.switch')]
  expect(switches.map(({ checked }) => checked)).toEqual([true, false])
  expect(sheet.querySelector('[aria-checked=true]')!.textContent!.trim()).toBe('30天')
  switches[0].click()
  await tapButton('保存')
  await seen('至少需要开启一个设备')
  switches[1].click()
  await tapButton('永久')
  await tapButton('保存')
  await seen('分享已过期')
  isAllowed = true
  inSpace = [...devices, { objectType: 2, objectId: '21', objectName: '刚绑定的摄像头' }]
  await tapButton('保存')
  await seen('保存成功')
  const excludeItems = ['19', '21'].map((objectId) => ({ objectId, objectType: 2 }))
  expect(asked('/edit')[1].body).toEqual({ shareId: 7, expireTime: 9999, excludeItems, revoke: false })
})

const tomorrow = Date.now() + DAY
test.each([
  ['the term', '永久', ['19'], 9999],
  ['a device', '设备20', ['19', '20'], tomorrow],
])('who changes %s leaves what another phone has changed meanwhile', async (_, choice, excludedIds, expireTime) => {
  const excluding = (ids: string[]) => ids.map((objectId) => ({ objectId, objectType: 2 }))
  let share = { ...own, excludeItems: excluding([]) }
  const { seen, asked } = open('', {
    [`GET ${SPACE}/getbind`]: { code: 0, data: [...devices, { objectType: 2, objectId: '21', objectName: '水泵' }] },
    [`GET ${SPACE}/share/list`]: () => ({ code: 0, data: [share] }),
    [`POST ${SPACE}/share/info/7`]: {
      code: 0,
      data: { devices: ['19', '20', '21'].map((deviceId) => ({ deviceId })) },
    },
    [`POST ${SPACE}/share/edit`]: { code: 0 },
  })
  await seen('周周')
  document.querySelector<HTMLElement>('[aria-label=编辑]')!.click()
  await seen('编辑分享')
  share = { ...share, excludeItems: excluding(['19']), expireTime: tomorrow }
  const choices = [...document.querySelectorAll<HTMLElement>('[role=dialog] [role=radio], [role=dialog] label')]
  choices.find((one) => one.textContent!.includes(choice))!.click()
  await tapButton('保存')
  await seen('保存成功')
  expect(asked('/edit')[0].body).toMatchObject({ excludeItems: excluding(excludedIds), expireTime })
})

test('somebody who signed in for an invitation is led on to it', async () => {
  open('?shareCode=b%2Fc')
  await vi.waitFor(() => expect(went).toEqual(['/pagesE/share/share-receive/share-receive?shareCode=b%2Fc']))
})
