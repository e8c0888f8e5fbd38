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

async function open(query = '', answers: Record<string, unknown> = {}) {
  const calls = stubBackend({
    'GET /app-api/pet/catatory/page': ({ query }: { query: { type: string } }) => ({
      code: 0,
      data: { list: query.type === '1' ? [FISH, SHRIMP, CAT] : [FERN], total: 3 },
    }),
    'GET /app-api/pet/catatory/spacetemplates': ({ query }: { query: { petCategoryId: string } }) => ({
      code: 0,
      data: TEMPLATES[query.petCategoryId],
    }),
    ...answers,
  })
  const { host } = mountPage(AddSpacePage, `/pages/test/test${query}`)
  const seen = (text: string) => vi.waitFor(() => expect(document.body.textContent).toContain(text))
  const choose = async (name: string) => {
    await seen(name)
    ;[...host.querySelectorAll<HTMLElement>('[role=radio]')].find((one) => one.textContent!.includes(name))!.click()
    await vi.waitFor(() => expect(chosen()).toContain(name))
  }
  const chosen = () => host.querySelector('[aria-checked=true]')?.textContent ?? ''
  async function type(place: number, text: string) {
    await vi.waitFor(() => expect(host.querySelectorAll('input, textarea')).toHaveLength(2))
    const field = host.querySelectorAll<HTMLInputElement>('input, textarea')[place]
    field.value = text
    field.dispatchEvent(new Event('input'))
  }
  const heading = () => host.querySelector('h2')!.textContent
  const go = (button: string, title: string) =>
    vi.waitFor(async () => {
      if (heading() !== title) await tapButton(button)
      expect(heading()).toBe(title)
    })
  const main = () => host.querySelector<HTMLButtonElement>('.foot .button:last-child')!
  const sent = (method: string) => calls.filter((call) => call.method === method).map(({ body }) => body)
  return { calls, seen, choose, chosen, type, heading, go, main, sent }
}

test.each([
  ['龙猫', '🐭'],
  ['橘猫', '🐱'],
  ['金鱼', '🐠'],
  ['多肉', '🏠'],
])('%s without a picture is drawn as %s', (name, symbol) => expect(getCategorySymbol(name)).toBe(symbol))

test('three steps make a space; a template of another category does not come along', async () => {
  const { seen, choose, chosen, type, heading, go, main, sent, calls } = await open('', {
    [`POST ${SPACE}/create`]: { code: 0, data: 99 },
  })
  const refreshed = vi.fn()
  const stop = on('refreshSpaceList', refreshed)
  await seen('观赏鱼')
  expect(main().ariaDisabled).toBe('true')
  await choose('观赏鱼')
  await tapButton('下一步')
  await type(0, '   ')
  expect(main().ariaDisabled).toBe('true')
  await type(0, ' 书房 ')
  await tapButton('下一步')
  await choose('鱼缸12')

  // Back to another category, whose templates are other ones.
  await go('上一步', '完善信息')
  await go('返回', '空间类型')
  await tapButton('植物')
  await choose('多肉')
  await tapButton('动物')
  await seen('观赏鱼')
  expect(calls.filter(({ path }) => path.endsWith('catatory/page'))).toHaveLength(2)
  await tapButton('下一步')
  await tapButton('下一步')
  expect(heading()).toBe('完善信息')
  await go('下一步', '选择模版')
  await seen('花架112')
  expect([chosen(), main().ariaDisabled]).toEqual(['', 'true'])
  await choose('花架112')
  await tapButton('完成')
  await seen('空间" 书房 "已成功创建！')
  expect(sent('POST')).toEqual([{ name: '书房', catatoryId: 11, spaceTemplateId: 112 }])
  expect(refreshed).toHaveBeenCalledOnce()
  // Whoever stays can go on with another one.
  await tapButton('取消')
  await vi.waitFor(async () => {
    await tapButton('完成')
    expect(sent('POST')).toHaveLength(2)
  })
  await vi.waitFor(() => expect(refreshed).toHaveBeenCalledTimes(2))
  stop()
})

test.each([
  ['?step=2&categoryId=5', '已自动选择此模版', false],
  ['?step=2&categoryId=2', '该类型暂无可用模版，请选择其他类型', true],
  ['?step=5', '请选择宠物品类', true],
])('opened with %s it shows %s', async (query, text, isDisabled) => {
  const { seen, main } = await open(query)
  await seen(text)
  expect(main().ariaDisabled).toBe(String(isDisabled))
})

/** Quick taps in a row are taken for one, so this taps until it has shown. */
const finish = (text: string) =>
  vi.waitFor(async () => {
    await tapButton('完成')
    expect(document.body.textContent).toContain(text)
  })

test('an edited space comes with what it is; a refusal keeps all that was typed', async () => {
  let isAllowed = false
  const { seen, chosen, type, heading, sent } = await open('?id=7', {
    [`GET ${SPACE}/get`]: {
      code: 0,
      data: { id: 7, name: '老鱼缸', description: '安静', catatoryId: 1, spaceTemplateId: 12 },
    },
    [`PUT ${SPACE}/update`]: () => (isAllowed ? { code: 0 } : { code: 1004, msg: '名称已被使用' }),
  })
  await seen('编辑空间')
  await vi.waitFor(() => expect(chosen()).toContain('观赏鱼'))
  await tapButton('下一步')
  await type(0, '新鱼缸')
  await type(1, '')
  await tapButton('下一步')
  await vi.waitFor(() => expect(chosen()).toContain('鱼缸12'))
  await finish('名称已被使用')
  await tapButton('好的')
  isAllowed = true
  await finish('空间"新鱼缸"已成功更新！')
  expect(sent('PUT').at(-1)).toEqual({ id: 7, name: '新鱼缸', catatoryId: 1, spaceTemplateId: 12 })
  expect(heading()).toBe('选择模版')
})
