import { beforeEach, expect, test, vi } from 'vitest'
import { on } from '../../services/events'
import { hideToast } from '../../shell/overlays'
import { stubBackend } from '../../testing/backend'
import { mountPage, tapButton } from '../../testing/mount'
import AddSpacePage from './AddSpacePage.vue'
import { getCategorySymbol } from './useCategoryChoice'

const SPACE = '/app-api/pet/space'
const FISH = { id: 1, name: '观赏鱼', imgUrl: '' }
const SHRIMP = { id: 2, name: '虾', imgUrl: '' }
const CAT = { id: 5, name: '猫', imgUrl: '' }
const FERN = { id: 11, name: '多肉', imgUrl: '' }
const TEMPLATES: Record<string, object[]> = {
  1: [11, 12].map((id) => ({ id, name: `鱼缸${id}` })),
  2: [],
  5: [{ id: 51, name: '猫屋' }],
  11: [111, 112].map((id) => ({ id, name: `花架${id}` })),
}

beforeEach(hideToast)

async function openPage(query = '', replies: Record<string, unknown> = {}) {
  const requests = stubBackend({
    'GET /app-api/pet/catatory/page': ({ query }: { query: { type: string } }) => ({
      code: 0,
      data: { list: query.type === '1' ? [FISH, SHRIMP, CAT] : [FERN], total: 3 },
    }),
    'GET /app-api/pet/catatory/spacetemplates': ({ query }: { query: { petCategoryId: string } }) => ({
      code: 0,
      data: TEMPLATES[query.petCategoryId],
    }),
    ...replies,
  })
  const { host } = mountPage(AddSpacePage, `/pages/test/test${query}`)
  const waitForText = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
  const selectOption = async (name: string) => {
    await waitForText(name)
    ;[...host.querySelectorAll<HTMLElement>('[role=radio]')]
      .find((option) => option.textContent!.includes(name))!
      .click()
    await vi.waitFor(() => expect(getSelectedText()).toContain(name))
  }
  const getSelectedText = () => host.querySelector('[aria-checked=true]')?.textContent ?? ''
  async function enterText(fieldIndex: number, text: string) {
    await vi.waitFor(() => expect(host.querySelectorAll('input, textarea')).toHaveLength(2))
    const field = host.querySelectorAll<HTMLInputElement>('input, textarea')[fieldIndex]
    field.value = text
    field.dispatchEvent(new Event('input'))
  }
  const getHeading = () => host.querySelector('h2')!.textContent
  const goToStep = (button: string, title: string) =>
    vi.waitFor(async () => {
      if (getHeading() !== title) await tapButton(button)
      expect(getHeading()).toBe(title)
    })
  const findMainButton = () => host.querySelector<HTMLButtonElement>('.foot .button:last-child')!
  const getSentBodies = (method: string) =>
    requests.filter((request) => request.method === method).map(({ body }) => body)
  return {
    requests,
    waitForText,
    selectOption,
    getSelectedText,
    enterText,
    getHeading,
    goToStep,
    findMainButton,
    getSentBodies,
  }
}

test.each([
  ['龙猫', '🐭'],
  ['橘猫', '🐱'],
  ['金鱼', '🐠'],
  ['多肉', '🏠'],
])('shows the category %s without a picture as %s', (name, symbol) => expect(getCategorySymbol(name)).toBe(symbol))

test('creates a space in three steps, and drops the selected template when the category changes', async () => {
  const {
    waitForText,
    selectOption,
    getSelectedText,
    enterText,
    getHeading,
    goToStep,
    findMainButton,
    getSentBodies,
    requests,
  } = await openPage('', {
    [`POST ${SPACE}/create`]: { code: 0, data: 99 },
  })
  const refreshed = vi.fn()
  const stop = on('refreshSpaceList', refreshed)
  await waitForText('观赏鱼')
  expect(findMainButton().ariaDisabled).toBe('true')
  await selectOption('观赏鱼')
  await tapButton('下一步')
  await enterText(0, '   ')
  expect(findMainButton().ariaDisabled).toBe('true')
  await enterText(0, ' 书房 ')
  await tapButton('下一步')
  await selectOption('鱼缸12')

  // Goes back and selects another category, which has other templates.
  await goToStep('上一步', '完善信息')
  await goToStep('返回', '空间类型')
  await tapButton('植物')
  await selectOption('多肉')
  await tapButton('动物')
  await waitForText('观赏鱼')
  expect(requests.filter(({ path }) => path.endsWith('catatory/page'))).toHaveLength(2)
  await tapButton('下一步')
  await tapButton('下一步')
  expect(getHeading()).toBe('完善信息')
  await goToStep('下一步', '选择模版')
  await waitForText('花架112')
  expect([getSelectedText(), findMainButton().ariaDisabled]).toEqual(['', 'true'])
  await selectOption('花架112')
  await tapButton('完成')
  await waitForText('空间" 书房 "已成功创建！')
  expect(getSentBodies('POST')).toEqual([{ name: '书房', catatoryId: 11, spaceTemplateId: 112 }])
  expect(refreshed).toHaveBeenCalledOnce()
  // A user who stays on the page can create another space.
  await tapButton('取消')
  await vi.waitFor(async () => {
    await tapButton('完成')
    expect(getSentBodies('POST')).toHaveLength(2)
  })
  await vi.waitFor(() => expect(refreshed).toHaveBeenCalledTimes(2))
  stop()
})

test.each([
  ['?step=2&categoryId=5', '已自动选择此模版', false],
  ['?step=2&categoryId=2', '该类型暂无可用模版，请选择其他类型', true],
  ['?step=5', '请选择宠物品类', true],
])('if opened with %s, shows %s', async (query, text, isDisabled) => {
  const { waitForText, findMainButton } = await openPage(query)
  await waitForText(text)
  expect(findMainButton().ariaDisabled).toBe(String(isDisabled))
})

/** Taps the last button until the text appears, because a tap right after another one is ignored. */
const finishWith = (text: string) =>
  vi.waitFor(async () => {
    await tapButton('完成')
    expect(document.body.textContent).toContain(text)
  })

test('fills in the values of an existing space, and keeps all input if the backend refuses the change', async () => {
  let isAllowed = false
  const { waitForText, getSelectedText, enterText, getHeading, getSentBodies } = await openPage('?id=7', {
    [`GET ${SPACE}/get`]: {
      code: 0,
      data: { id: 7, name: '老鱼缸', description: '安静', catatoryId: 1, spaceTemplateId: 12 },
    },
    [`PUT ${SPACE}/update`]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '名称已被使用' }),
  })
  await waitForText('编辑空间')
  await vi.waitFor(() => expect(getSelectedText()).toContain('观赏鱼'))
  await tapButton('下一步')
  await enterText(0, '新鱼缸')
  await enterText(1, '')
  await tapButton('下一步')
  await vi.waitFor(() => expect(getSelectedText()).toContain('鱼缸12'))
  await finishWith('名称已被使用')
  await tapButton('好的')
  isAllowed = true
  await finishWith('空间"新鱼缸"已成功更新！')
  expect(getSentBodies('PUT').at(-1)).toEqual({ id: 7, name: '新鱼缸', catatoryId: 1, spaceTemplateId: 12 })
  expect(getHeading()).toBe('选择模版')
})
