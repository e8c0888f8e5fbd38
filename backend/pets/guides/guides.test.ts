import { beforeAll, expect, test } from 'vitest'
import { BREEDS } from '../breeds'
import { varietyCalled } from '../categories'
import { GUIDES, guidesRead, guideTo } from '.'
import type { Guide } from './guide'

beforeAll(guidesRead)

test('every breed has one guide', () => {
  const breeds = new Set(BREEDS.map(({ name }) => name))
  expect(GUIDES.map(({ name }) => name).toSorted()).toEqual([...breeds].toSorted())
})

const mistakesIn = ({ document }: Guide) => document.tabs!.at(-1)!.content!.split('\n')

test.each<[rule: string, broken: (guide: Guide) => unknown[]]>([
  ['a fact has room in its place', ({ facts }) => Object.values(facts).filter((text) => text!.length > 8)],
  [
    'a range goes from less to more, and months may go over the new year',
    ({ figures }) => Object.entries(figures).filter(([name, range]) => name !== '花期' && range![0] > range![1]),
  ],
  ['a summary has two sentences', ({ summary }) => (summary.match(/[。！？]/g)?.length === 2 ? [] : [summary])],
  ['all tags are seen', ({ tags }) => tags.slice(6)],
  [
    'each fact that a text names is one of its kind',
    ({ document }) => JSON.stringify(document).match(/\{[^"{}]+\}/g) ?? [],
  ],
  [
    'the pet choice recommends nothing that the law protects',
    ({ choice, document }) => (choice && JSON.stringify(document).match(/附录二|国家.{0,2}保护动物/)) || [],
  ],
  [
    'what is said of one fits no other',
    (guide) => {
      const others = GUIDES.filter((one) => one !== guide).flatMap((one) => [one.summary, ...mistakesIn(one)])
      return [guide.summary, ...mistakesIn(guide)].filter((text) => others.includes(text))
    },
  ],
  [
    'who gets on with another is no danger to it',
    (guide) => {
      const company = (one: Guide | undefined, label: string) =>
        one?.document.tabs!.flatMap(({ sections }) => sections![0]!.fields!).find((line) => line.label === label)?.value
      const friends = [company(guide, '合得来') ?? []].flat().map(String)
      return friends.filter((name) => {
        // "A large one" of a kind is one, too.
        const [friend] = GUIDES.filter((one) => name.includes(one.name)).sort((a, b) => b.name.length - a.name.length)
        return [company(friend, '不能同缸')].flat().includes(guide.name)
      })
    },
  ],
])('%s', (_, broken) => {
  const found = GUIDES.map((guide) => [guide.name, broken(guide)] as const).filter(([, faults]) => faults.length)
  expect(Object.fromEntries(found)).toEqual({})
})

test('figures can be reckoned with, and what is said of a breed goes before what is said of its kind', () => {
  const guideNamed = (name: string) => guideTo(varietyCalled(name)!.id)!
  expect(guideNamed('孔雀鱼').figures.水温).toEqual([22, 28])

  const home = (name: string) => {
    const { sections } = guideNamed(name).document.tabs!.find(({ name }) => name === '住处')!
    return Object.fromEntries(sections![0]!.fields!.map(({ label, value }) => [label, value]))
  }
  expect(home('豹纹守宫').冷热).toContain('31–33 ℃ 的热点')
  expect(home('睫角守宫').冷热).toContain('多半不用加热')
})
