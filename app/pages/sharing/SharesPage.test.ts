import { beforeEach, expect, test, vi } from 'vitest'
import { hideToast } from '../../shell/overlays'
import { addNavigationGuard } from '../../shell/page-stack'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import SharesPage from './SharesPage.vue'

const SPACE = '/app-api/pet/space'
const DAY = 86_400_000
const ownShare = {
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
const receivedShare = {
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

/** Addresses that the page has tried to open. The guard stops them, so that the test stays on this page. */
const openedPages: string[] = []
addNavigationGuard((_, url) => openedPages.push(url) < 0)
beforeEach(hideToast)

function openPage(query = '', replies: Record<string, unknown> = {}) {
  const requests = stubBackend({
    [`GET ${SPACE}/share/list`]: { code: 0, data: [ownShare, { ...ownShare, id: 6, recipients: [] }] },
    [`GET ${SPACE}/received_share/list`]: { code: 0, data: [receivedShare] },
    [`GET ${SPACE}/get`]: { code: 0, data: { id: 4, name: '客厅鱼缸', type: 1 } },
    [`GET ${SPACE}/getbind`]: { code: 0, data: devices },
    [`POST ${SPACE}/share/info/7`]: { code: 0, data: { devices: [{ deviceId: '19' }] } },
    ...replies,
  })
  mountPage(SharesPage, `/pages/test/test${query}`)
  return {
    waitForText: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    getRequests: (path: string) => requests.filter((request) => request.path.endsWith(path)),
  }
}
/** `tapButton` taps the last button with a text. While a dialog is open, that is the dialog's button. */
const tapDialogButton = tapButton

test('lists shares with their recipients and devices, and requests each space once', async () => {
  const { waitForText, getRequests } = openPage()
  await waitForText('创建于: 2026年12月5日 09:03')
  const [first, second, invitation] = [...document.querySelectorAll('article')].map((element) => element.textContent)
  expect(first).toContain('周周')
  expect(first).toContain('设备19')
  expect(first).not.toContain('设备20')
  expect(second).toContain('没有被分享者')
  expect(invitation).toContain('过期时间：永久有效')
  expect(getRequests('/space/get')).toHaveLength(1)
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
])(
  '"%s" asks for confirmation, shows why it failed and sends the right ids',
  async (button, confirmText, path, body, toastText) => {
    let isAllowed = false
    const { waitForText, getRequests } = openPage('', {
      [`POST ${SPACE}/share/${path}`]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '分享已不存在' }),
    })
    await waitForText('阿满')
    await tapButton(button)
    expect(getRequests(path)).toEqual([])
    await tapDialogButton(confirmText)
    await waitForText('分享已不存在')
    isAllowed = true
    await tapDialogButton(confirmText)
    await waitForText(toastText)
    expect(getRequests(path)[1].body).toEqual(body)
  },
)

test('edits a share: selects the current values, stays open after an error and excludes devices added meanwhile', async () => {
  let isAllowed = false
  let currentDevices = devices
  const { waitForText, getRequests } = openPage('', {
    [`GET ${SPACE}/getbind`]: () => ({ code: 0, data: currentDevices }),
    [`POST ${SPACE}/share/edit`]: () => (isAllowed ? { code: 0 } : { code: 400, msg: '分享已过期' }),
  })
  await waitForText('周周')
  document.querySelector<HTMLElement>('[aria-label=编辑]')!.click()
  await waitForText('编辑分享')
  const sheet = document.querySelector('[role=dialog]')!
  const switches = [...sheet.querySelectorAll<HTMLInputElement>('.switch')]
  expect(switches.map(({ checked }) => checked)).toEqual([true, false])
  expect(sheet.querySelector('[aria-checked=true]')!.textContent!.trim()).toBe('30天')
  switches[0].click()
  await tapButton('保存')
  await waitForText('至少需要开启一个设备')
  switches[1].click()
  await tapButton('永久')
  await tapButton('保存')
  await waitForText('分享已过期')
  isAllowed = true
  currentDevices = [...devices, { objectType: 2, objectId: '21', objectName: '刚绑定的摄像头' }]
  await tapButton('保存')
  await waitForText('保存成功')
  const excludeItems = ['19', '21'].map((objectId) => ({ objectId, objectType: 2 }))
  expect(getRequests('/edit')[1].body).toEqual({ shareId: 7, expireTime: 9999, excludeItems, revoke: false })
})

const tomorrow = Date.now() + DAY
test.each([
  ['the duration', '永久', ['19'], 9999],
  ['a device', '设备20', ['19', '20'], tomorrow],
])('changing %s keeps other changes that were made on another phone', async (_, choice, excludedIds, expireTime) => {
  const toExcludeItems = (ids: string[]) => ids.map((objectId) => ({ objectId, objectType: 2 }))
  let share = { ...ownShare, excludeItems: toExcludeItems([]) }
  const { waitForText, getRequests } = openPage('', {
    [`GET ${SPACE}/getbind`]: { code: 0, data: [...devices, { objectType: 2, objectId: '21', objectName: '水泵' }] },
    [`GET ${SPACE}/share/list`]: () => ({ code: 0, data: [share] }),
    [`POST ${SPACE}/share/info/7`]: {
      code: 0,
      data: { devices: ['19', '20', '21'].map((deviceId) => ({ deviceId })) },
    },
    [`POST ${SPACE}/share/edit`]: { code: 0 },
  })
  await waitForText('周周')
  document.querySelector<HTMLElement>('[aria-label=编辑]')!.click()
  await waitForText('编辑分享')
  share = { ...share, excludeItems: toExcludeItems(['19']), expireTime: tomorrow }
  const choices = [...document.querySelectorAll<HTMLElement>('[role=dialog] [role=radio], [role=dialog] label')]
  choices.find((element) => element.textContent!.includes(choice))!.click()
  await tapButton('保存')
  await waitForText('保存成功')
  expect(getRequests('/edit')[0].body).toMatchObject({ excludeItems: toExcludeItems(excludedIds), expireTime })
})

test('opens the invitation for which the user has signed in', async () => {
  openPage('?shareCode=b%2Fc')
  await vi.waitFor(() => expect(openedPages).toEqual(['/pagesE/share/share-receive/share-receive?shareCode=b%2Fc']))
})
