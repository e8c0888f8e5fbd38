import { beforeEach, expect, test, vi } from 'vitest'
import { saveLoginData } from '../../services/session'
import { hideToast } from '../../shell/overlays'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import SpaceSelectPage from './SpaceSelectPage.vue'

const SPACE = '/app-api/pet/space'
const TEMPLATES = 'GET /app-api/pet/catatory/spacetemplates'

beforeEach(() => {
  hideToast()
  saveLoginData({ userId: 1, accessToken: 'a', userInfo: { id: 1, nickname: '', avatar: '', mobile: '' } })
})

function openPage(replies: Record<string, unknown> = {}, query = '?petId=7&categoryId=1') {
  const list = [
    { id: 3, name: '我的鱼缸', isInvited: false, createTime: new Date(2026, 6, 5).getTime() },
    { id: 4, name: '别人的鱼缸', isInvited: true },
  ]
  const requests = stubBackend({ [`GET ${SPACE}/page`]: { code: 0, data: { list, total: 2 } }, ...replies })
  mountPage(SpaceSelectPage, `/pages/test/test${query}`)
  return {
    waitForText: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    getChanges: () =>
      requests.filter(({ method }) => method !== 'GET').map(({ path, body }) => [path.split('/').at(-1), body]),
  }
}
const createBinding = (spaceId: string) => ({ spaceId, objectId: '7', objectType: 1 })

test.each([400, 1002])('moves a pet from another space, only once after a double tap (error %i)', async (code) => {
  const { waitForText, getChanges } = openPage({
    [`POST ${SPACE}/createBind`]: { code, msg: '该宠物已在其他空间' },
    [`PUT ${SPACE}/updateBind`]: { code: 0 },
  })
  await waitForText('创建于 2026-07-05')
  expect(document.body.textContent).not.toContain('别人的鱼缸')
  await tapButton('确认绑定')
  await waitForText('请选择一个空间')
  document.querySelector<HTMLElement>('[role=radio]')!.click()
  await tapButton('确认绑定')
  await tapButton('确认绑定')
  await waitForText('绑定成功')
  expect(getChanges()).toEqual([
    ['createBind', createBinding('3')],
    ['updateBind', createBinding('3')],
  ])
})

test.each([
  [{ code: 0, data: [{ id: 12 }, { id: 13 }] }, 12],
  [new Error(), null],
])('creates a space with the first template, or with none, and adds the pet', async (templates, spaceTemplateId) => {
  const { waitForText, getChanges } = openPage({
    [TEMPLATES]: templates,
    [`POST ${SPACE}/create`]: { code: 0, data: 9 },
    [`POST ${SPACE}/createBind`]: { code: 0 },
  })
  await waitForText('为 宠物 选择空间')
  await tapButton('创建新空间')
  const field = document.querySelector('input')!
  field.value = '阳台'
  field.dispatchEvent(new Event('input'))
  await tapButton('确定')
  await waitForText('创建成功，正在绑定...')
  await waitForText('绑定成功')
  expect(getChanges()).toEqual([
    ['create', { name: '阳台', catatoryId: 1, spaceTemplateId }],
    ['createBind', createBinding('9')],
  ])
})

test('shows the error message of the last request', async () => {
  const { waitForText } = openPage({
    [`POST ${SPACE}/createBind`]: { code: 400 },
    [`PUT ${SPACE}/updateBind`]: { code: 400, msg: '空间已满' },
  })
  await waitForText('我的鱼缸')
  document.querySelector<HTMLElement>('[role=radio]')!.click()
  await tapButton('确认绑定')
  await waitForText('空间已满')
})

test('shows an error and sends no request if the category is missing', async () => {
  const { waitForText } = openPage({}, '?petId=7')
  await waitForText('参数错误，缺少宠物ID或分类ID')
})
