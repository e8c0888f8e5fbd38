import { expect, test } from 'vitest'
import { isBreedMatch, toBreed, toHandbookSections, getBreedTags, type KnowledgeTab, findWarningLevel } from './breed'
import type { KnowledgeCategory, VarietyRecord } from './pet'

const category = (id: number, parentId?: number) => ({ id, name: `类${id}`, parentId }) as KnowledgeCategory

test('sorts the sections of the handbook, for both forms of the reply', () => {
  const labels = ['1', '2', '10'].map((value) => ({ value, label: `大类${value}`, cssClass: '' }))
  const grouped = { 10: [category(5)], 2: [category(4)], 1: [], 3: [category(6)] }
  expect(toHandbookSections(grouped, labels).map(({ key, name }) => [key, name])).toEqual([
    ['2', '大类2'],
    ['10', '大类10'],
  ])
  expect(toHandbookSections([category(1), category(2, 1), category(3)], [])).toMatchObject([
    { key: '1', name: '类1', categories: [{ id: 2 }] },
    { key: '3', categories: [] },
  ])
})

test.each([
  ['英短', true],
  ['british s', true],
  ['YGDM', true],
  ['猫', true],
  ['狗', false],
  ['123', false],
])('whether a search for "%s" finds the British Shorthair: %s', (searchText, isFound) => {
  const names = { name: '英国短毛猫', alias: '英短、蓝猫', enName: 'British Shorthair', py: 'ygdmm' }
  expect(isBreedMatch(searchText, names as VarietyRecord)).toBe(isFound)
})

test('collects the tags of a breed from several fields, without duplicates', () => {
  const breed = { alias: 'a/b、c,d，e|f', tags: ['a'], description: '#x ＃y z' }
  expect(getBreedTags(breed as VarietyRecord)).toEqual(['a', 'b', 'c', 'd', 'e', 'f', 'x', 'y'])
})

test('recognises tags that name a danger or a prohibition', () => {
  const tags = ['剧毒', '有毒', '多地禁养', '多数受保护', '别让猫啃', '无毒', '会变性别']
  expect(tags.map(findWarningLevel)).toEqual(['danger', ...Array(4).fill('warning'), undefined, undefined])
})

const tab = (name: string, sections: KnowledgeTab['sections'], options: Partial<KnowledgeTab> = {}) => ({
  name,
  sections,
  ...options,
})

test('splits the document of a breed into facts, scores and sorted panels', () => {
  const breed = toBreed({
    name: '猫',
    tabs: [
      tab('last', [], { content: '就这些' }),
      tab('b', [{ title: '喂食', sections: [{ field: 'dietType', label: '属性', value: '["肉","鱼"]' }] }], {
        sort: 2,
      }),
      tab(
        'a',
        [
          { field: 'energyScore', value: 0, sort: 3 },
          { field: 'note', label: '备注', value: '' },
          {
            sectionTitle: '评分',
            sort: 1,
            fields: [
              { field: 'energyScore', label: '属性', value: 3 },
              { field: 'kidScore', label: '孩子', value: '7.5 分' },
              { field: 'odorScore', value: '很高' },
            ],
          },
          { field: 'galleryImages', label: '照片', value: '/a.jpg, /b.jpg', sort: 2 },
        ],
        { sort: 1, title: '第一章' },
      ),
      tab('overview', [{ fields: [{ field: 'size', value: '小' }] }, { label: '毛长', value: 0 }]),
    ],
  })
  expect(breed.facts).toEqual([
    { label: 'size', text: '小' },
    { label: '毛长', text: '0' },
  ])
  expect(breed.scores).toEqual([
    { name: '精力值', value: 0 },
    { name: '孩子', value: 7.5 },
  ])
  expect(breed.panels).toMatchObject([
    {
      title: '第一章',
      groups: [
        { title: '评分', rows: [{ label: '精力值', text: '3' }, { text: '7.5 分' }, { text: '很高' }] },
        { rows: [{ label: '照片', pictures: ['/a.jpg', '/b.jpg'] }] },
        { rows: [{ label: '精力值', text: '0' }] },
      ],
    },
    { title: 'b', groups: [{ title: '喂食', rows: [{ label: '饮食类型', words: ['肉', '鱼'] }] }] },
    { title: 'last', text: '就这些', groups: [] },
  ])
})

test.each([
  [{ temperamentTags: '["聪明","独立"]' }, ['聪明', '独立']],
  [{ temperamentTags: "['聪明', 独立" }, ['聪明', '独立']],
  [{ family: '睑虎科', genus: '' }, ['睑虎科']],
  [{}, []],
])('reads from the document %o the tags %o', (document, tags) => expect(toBreed(document).tags).toEqual(tags))
