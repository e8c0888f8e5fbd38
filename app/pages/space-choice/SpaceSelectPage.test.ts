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

function open(answers: Record<string, unknown> = {}, query = '?petId=7&categoryId=1') {
  const list = [
    { id: 3, name: '我的鱼缸', isInvited: false, createTime: new Date(2026, 6, 5).getTime() },
    { id: 4, name: '别人的鱼缸', isInvited: true },
  ]
  const calls = stubBackend({ [`GET ${SPACE}/page`]: { code: 0, data: { list, total: 2 } }, ...answers })
  mountPage(SpaceSelectPage, `/pages/test/test${query}`)
  return {
    seen: (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text)),
    changes: () =>
      calls.filter(({ method }) => method !== 'GET').map(({ path, body }) => [path.split('/').at(-1), body]),
  }
}
const binding = (spaceId: string) => ({ spaceId, objectId: '7', objectType: 1 })

test.each([400, 1002])('a pet moves in from another space, once for a double tap (refused with %i)', async (code) => {
  const { seen, changes } = open({
    [`POST ${SPACE}/createBind`]: { code, msg: '该宠物已在其他空间' },
    [`PUT ${SPACE}/updateBind`]: { code: 0 },
  })
  await seen('创建于 2026-07-05')
  expect(document.body.textContent).not.toContain('别人的鱼缸')
  await tapButton('确认绑定')
  await seen('请选择一个空间')
  document.querySelector<HTMLElement>('[role=radio]')!.click()
  await tapButton('确认绑定')
  await tapButton('确认绑定')
  await seen('绑定成功')
  expect(changes()).toEqual([
    ['createBind', binding('3')],
    ['updateBind', binding('3')],
  ])
})

test.each([
  [{ code: 0, data: [{ id: 12 }, { id: 13 }] }, 12],
  [new Error(), null],
])('a new space takes the first template, or none, and the pet with it', async (templates, spaceTemplateId) => {
  const { seen, changes } = open({
    [TEMPLATES]: templates,
    [`POST ${SPACE}/create`]: { code: 0, data: 9 },
    [`POST ${SPACE}/createBind`]: { code: 0 },
  })
  await seen('为 宠物 选择空间')
  await tapButton('创建新空间')
  const field = document.querySelector('input')!
  field.value = '阳台'
  field.dispatchEvent(new Event('input'))
  await tapButton('确定')
  await seen('创建成功，正在绑定...')
  await seen('绑定成功')
  expect(changes()).toEqual([
    ['create', { name: '阳台', catatoryId: 1, spaceTemplateId }],
    ['createBind', binding('9')],
  ])
})

test('a refusal that the client has told is not told over', async () => {
  const { seen } = open({
    [`POST ${SPACE}/createBind`]: { code: 400 },
    [`PUT ${SPACE}/updateBind`]: { code: 400, msg: '空间已满' },
  })
  await seen('我的鱼缸')
  document.querySelector<HTMLElement>('[role=radio]')!.click()
  await tapButton('确认绑定')
  await seen('空间已满')
})

test('without a category it says so and asks for nothing', async () => {
  const { seen } = open({}, '?petId=7')
  await seen('参数错误，缺少宠物ID或分类ID')
})
