import { beforeAll, expect, test } from 'vitest'
import { BREEDS } from '../breeds'
import { findBreedByName } from '../categories'
import { GUIDES, waitForGuides, findGuide } from '.'
import type { Guide } from './guide'

beforeAll(waitForGuides)

test('has one guide for every breed', () => {
  const breeds = new Set(BREEDS.map(({ name }) => name))
  expect(GUIDES.map(({ name }) => name).toSorted()).toEqual([...breeds].toSorted())
})

const getMistakes = ({ document }: Guide) => document.tabs!.at(-1)!.content!.split('\n')

test.each<[rule: string, broken: (guide: Guide) => unknown[]]>([
  ['facts are short enough for the page', ({ facts }) => Object.values(facts).filter((text) => text!.length > 8)],
  [
    'ranges begin with the smaller number, except months that include the new year',
    ({ figures }) => Object.entries(figures).filter(([name, range]) => name !== '花期' && range![0] > range![1]),
  ],
  ['a summary has two sentences', ({ summary }) => (summary.match(/[。！？]/g)?.length === 2 ? [] : [summary])],
  ['there are not too many tags', ({ tags }) => tags.slice(6)],
  ['all placeholders in texts are replaced', ({ document }) => JSON.stringify(document).match(/\{[^"{}]+\}/g) ?? []],
  [
    'the pet choice recommends no protected animals',
    ({ choice, document }) => (choice && JSON.stringify(document).match(/附录二|国家.{0,2}保护动物/)) || [],
  ],
  [
    'summaries and mistakes are not used twice',
    (guide) => {
      const otherTexts = GUIDES.filter((otherGuide) => otherGuide !== guide).flatMap((otherGuide) => [
        otherGuide.summary,
        ...getMistakes(otherGuide),
      ])
      return [guide.summary, ...getMistakes(guide)].filter((text) => otherTexts.includes(text))
    },
  ],
  [
    'a breed is not listed as compatible if the other guide warns of it',
    (guide) => {
      const getNames = (guide: Guide | undefined, label: string) =>
        guide?.document.tabs!.flatMap(({ sections }) => sections![0]!.fields!).find((line) => line.label === label)
          ?.value
      const compatibleBreeds = [getNames(guide, '合得来') ?? []].flat().map(String)
      return compatibleBreeds.filter((name) => {
        // The list may contain a breed as part of a longer name, such as a large one.
        const [compatibleGuide] = GUIDES.filter((otherGuide) => name.includes(otherGuide.name)).sort(
          (a, b) => b.name.length - a.name.length,
        )
        return [getNames(compatibleGuide, '不能同缸')].flat().includes(guide.name)
      })
    },
  ],
])('%s', (_, findFaults) => {
  const found = GUIDES.map((guide) => [guide.name, findFaults(guide)] as const).filter(([, faults]) => faults.length)
  expect(Object.fromEntries(found)).toEqual({})
})

test('returns facts as numbers, and prefers the texts of a breed to those of its kind', () => {
  const findGuideByName = (name: string) => findGuide(findBreedByName(name)!.id)!
  expect(findGuideByName('孔雀鱼').figures.水温).toEqual([22, 28])

  const getHomeChapter = (name: string) => {
    const { sections } = findGuideByName(name).document.tabs!.find(({ name }) => name === '住处')!
    return Object.fromEntries(sections![0]!.fields!.map(({ label, value }) => [label, value]))
  }
  expect(getHomeChapter('豹纹守宫').冷热).toContain('31–33 ℃ 的热点')
  expect(getHomeChapter('睫角守宫').冷热).toContain('多半不用加热')
})
