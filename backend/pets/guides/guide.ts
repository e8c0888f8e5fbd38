import type { BreedKnowledge } from '../../../app/data/pets/breed'

/** A number, or a range. */
type NumberOrRange = number | readonly [from: number, to: number]

/**
 * The format of a fact. It is either a text such as "$ ℃", in which a number replaces the `$`, or the list of words
 * from which each breed has one.
 */
type FactFormat = string | readonly string[]
type Facts<Shapes> = {
  [Name in keyof Shapes]: Shapes[Name] extends readonly (infer Word)[] ? Word : NumberOrRange
}

/**
 * Short texts by their labels. A placeholder such as `{水温}` is replaced by this fact of the breed, `{最低水温}` and
 * `{最高水温}` by the ends of its range. A list is shown as tags. An empty text removes the text that all breeds of the
 * kind have under this label.
 */
type Lines = Record<string, string | readonly string[]>

/**
 * Title of the first chapter. It contains warnings that nobody may miss, such as a deadly plant or a protected animal.
 */
const WARNING = '先看这里'

type Chapters<Title extends string> = Partial<Record<Title | typeof WARNING, Lines>>

/** Data that the pet choice compares with the answers of a user. */
interface PetChoiceData {
  /** What the animal needs, from 1 for very little to 4 for a lot. */
  needs: { room: number; time: number; money: number; experience: number }
  gives: readonly ('cuddle' | 'run' | 'watch' | 'play' | 'easy')[]
  /** People and other pets for whom the animal is unsuitable, and properties that some people can't stand. */
  bothers: readonly ('kids' | 'elders' | 'allergy' | 'pets' | 'hair' | 'noise' | 'insects')[]
}

interface Kind<Shapes, Score extends string, Title extends string, Trait extends string> {
  /** Formats of the six facts at the top of the page. */
  facts: Shapes
  /** Names of the four scores, which the page shows in one row. */
  scores: readonly Score[]
  /** Chapters with the texts that are true for all breeds. The first one is about the home. */
  shared: Record<Title, Lines>
  /**
   * Texts and a tag that are true for some breeds only. A breed gets them if it lists the trait, or if one of its facts
   * has the same name. The tag is shown before the breed's own tags.
   */
  traits: Record<Trait, Chapters<NoInfer<Title>> & { tag?: string }>
}

type Breed<Shapes, Score extends string, Title extends string, Trait extends string> = Chapters<Title> & {
  /** Two sentences that describe only this breed. */
  summary: string
  tags: readonly string[]
  scientificName?: string
  /** A few words about where the breed comes from. */
  origin: string
  facts: Facts<Shapes>
  /** From 0 to 10. */
  scores: Record<Score, number>
  /** The texts of these traits are shown in this order. */
  traits?: readonly Trait[]
  /** Mistakes that beginners make with this breed. */
  mistakes: readonly string[]
  /** Only for animals that the pet choice may recommend. */
  choice?: PetChoiceData
}

/** Everything that is known about a breed. */
export interface Guide {
  name: string
  summary: string
  /** Tags of the traits, such as 有毒, followed by the breed's own tags. */
  tags: string[]
  origin: string
  /** Facts as texts. 水温, for example, is "22–28 ℃". */
  facts: Partial<Record<string, string>>
  /** Facts that are numbers. 水温, for example, is [22, 28]. */
  figures: Partial<Record<string, readonly [from: number, to: number]>>
  choice?: PetChoiceData
  /** The page in the handbook. */
  document: BreedKnowledge
}

/**
 * Defines what the guides of one kind of animal or plant have in common. Returns a function that creates these guides
 * from the data of each breed.
 */
export const defineKind =
  <
    const Shapes extends Record<string, FactFormat>,
    const Score extends string,
    Title extends string,
    Trait extends string = never,
  >(
    kind: Kind<Shapes, Score, Title, Trait>,
  ) =>
  (breeds: Record<string, Breed<Shapes, Score, Title, Trait>>): Guide[] =>
    Object.entries(breeds).map(([name, breed]) => createGuide(name, breed as AnyBreed, kind))

type AnyBreed = Breed<Record<string, FactFormat>, string, string, string>
type AnyKind = Kind<Record<string, FactFormat>, string, string, string>

function createGuide(name: string, breed: AnyBreed, kind: AnyKind): Guide {
  const { facts, figures, fill } = formatFacts(breed, kind)
  const traits = [...(breed.traits ?? []), ...Object.values(facts)]
    .filter((trait) => trait in kind.traits)
    .map((trait) => kind.traits[trait]!)
  const toFields = (lines: Lines) =>
    Object.entries(lines).map(([label, text]) => ({ label, value: typeof text === 'string' ? fill(text) : [...text] }))
  const summary = fill(breed.summary)
  const tags = [...traits.flatMap(({ tag }) => tag ?? []), ...breed.tags]

  const document: BreedKnowledge = {
    name,
    scientificName: breed.scientificName,
    summary,
    temperamentTags: tags,
    tabs: [
      { name: 'overview', sections: [{ fields: toFields(facts) }] },
      ...Object.entries(mergeChapters(breed, traits, kind)).map(([title, lines]) => ({
        name: title,
        sections: [{ fields: toFields(lines) }],
      })),
      {
        name: '新手常犯的错',
        content: breed.mistakes.map(fill).join('\n'),
        // The top of the page shows the scores. In this tab it shows the text above instead of them.
        sections: [
          { fields: kind.scores.map((label) => ({ field: `${label}Score`, label, value: breed.scores[label] })) },
        ],
      },
    ],
  }
  return {
    name,
    summary,
    tags,
    origin: breed.origin,
    facts,
    figures,
    choice: breed.choice,
    document,
  }
}

/**
 * Returns the facts of a breed as texts and as numbers, and a function that replaces placeholders such as `{水温}` in
 * other texts.
 */
function formatFacts(breed: AnyBreed, kind: AnyKind) {
  const facts: Record<string, string> = {}
  const limits: Record<string, string> = {}
  const figures: Guide['figures'] = {}
  for (const [fact, format] of Object.entries(kind.facts)) {
    const value: string | NumberOrRange = breed.facts[fact]!
    if (typeof value === 'string') facts[fact] = value
    else {
      const [from, to = from] = [value].flat() as [number, number?]
      const formatNumber = (value: string | number) => String(format).replace('$', String(value))
      figures[fact] = [from, to]
      facts[fact] = formatNumber(from === to ? from : `${from}–${to}`)
      limits[`最低${fact}`] = formatNumber(from)
      limits[`最高${fact}`] = formatNumber(to)
    }
  }
  // The sentence with the placeholder says "at least" itself.
  const findFactText = (fact: string) => (facts[fact] ?? limits[fact])?.replace('≥ ', '')
  const fill = (text: string) =>
    text.replace(/\{([^{}]+)\}/g, (placeholder, fact: string) => findFactText(fact) ?? placeholder)
  return { facts, figures, fill }
}

/** Merges the chapters of a breed with those of its traits and of its kind. Leaves out empty chapters. */
function mergeChapters(breed: AnyBreed, traits: Chapters<string>[], { shared }: AnyKind): Record<string, Lines> {
  const layers: Chapters<string>[] = [breed, ...traits, shared]
  const titles = Object.keys(shared)
  const homeTitle = titles.find((title) => title !== WARNING)

  const chapters = [...new Set([WARNING, ...titles])].map((title) => {
    const lines = layers.map((layer) => layer[title])
    const mergedLines: Lines = Object.assign(
      title === homeTitle ? { 老家: breed.origin } : {},
      // The first list sets the order of the texts, the second their content. If several have the same label, the text
      // of the breed comes before those of its traits and of the kind.
      ...lines,
      ...lines.toReversed(),
    )
    return [title, Object.fromEntries(Object.entries(mergedLines).filter(([, text]) => text))] as const
  })
  return Object.fromEntries(chapters.filter(([, lines]) => Object.keys(lines).length))
}
