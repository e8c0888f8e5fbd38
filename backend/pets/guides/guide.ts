import type { BreedKnowledge } from '../../../app/data/pets/breed'

/** One number, or from one to another. */
type Figure = number | readonly [from: number, to: number]

/** A fact is a number with its unit, as "$ ℃", or one of some words. */
type Shape = string | readonly string[]
type Facts<Shapes> = {
  [Name in keyof Shapes]: Shapes[Name] extends readonly (infer Word)[] ? Word : Figure
}

/**
 * Short texts by their names. In them `{水温}` stands for the breed's own fact, `{最低水温}` and `{最高水温}` for its ends.
 * A list shows as tags; an empty text takes away what the kind says under this name.
 */
type Lines = Record<string, string | readonly string[]>

/** What nobody may overlook, such as a protected animal or a deadly plant, has a chapter before all others. */
const WARNING = '先看这里'

type Chapters<Title extends string> = Partial<Record<Title | typeof WARNING, Lines>>

/** What the pet choice weighs. */
interface Choice {
  /** From 1, hardly any, to 4. */
  needs: { room: number; time: number; money: number; experience: number }
  gives: readonly ('cuddle' | 'run' | 'watch' | 'play' | 'easy')[]
  /** Whom it doesn't suit, and what about it not everybody can bear. */
  bothers: readonly ('kids' | 'elders' | 'allergy' | 'pets' | 'hair' | 'noise' | 'insects')[]
}

interface Kind<Shapes, Score extends string, Title extends string, Trait extends string> {
  /** Six, for the head of the page. */
  facts: Shapes
  /** Four, for they stand four in a row. */
  scores: readonly Score[]
  /** The chapters, the one about its home first, with what holds for all. */
  shared: Record<Title, Lines>
  /**
   * What holds for some: for those that name the trait, and for those that have it as one of their facts. Its tag stands
   * before their own.
   */
  traits: Record<Trait, Chapters<NoInfer<Title>> & { tag?: string }>
}

type Breed<Shapes, Score extends string, Title extends string, Trait extends string> = Chapters<Title> & {
  /** Two sentences that fit no other breed. */
  summary: string
  tags: readonly string[]
  scientificName?: string
  /** Where it comes from, in a few words. */
  origin: string
  facts: Facts<Shapes>
  /** From 0 to 10. */
  scores: Record<Score, number>
  /** In the order in which their lines stand on the page. */
  traits?: readonly Trait[]
  /** What beginners do wrong with just this one. */
  mistakes: readonly string[]
  /** Only for animals that the pet choice may recommend. */
  choice?: Choice
}

/** What is known of a breed. */
export interface Guide {
  name: string
  summary: string
  /** Those that hold for some, such as 有毒, before its own. */
  tags: string[]
  origin: string
  /** As people read them: 水温 is "22–28 ℃". */
  facts: Partial<Record<string, string>>
  /** Those that are numbers: 水温 is [22, 28]. */
  figures: Partial<Record<string, readonly [from: number, to: number]>>
  choice?: Choice
  /** Its page in the handbook. */
  document: BreedKnowledge
}

/** Gives the function that takes the guides to the breeds of a kind, by their names. */
export const defineKind =
  <
    const Shapes extends Record<string, Shape>,
    const Score extends string,
    Title extends string,
    Trait extends string = never,
  >(
    kind: Kind<Shapes, Score, Title, Trait>,
  ) =>
  (breeds: Record<string, Breed<Shapes, Score, Title, Trait>>): Guide[] =>
    Object.entries(breeds).map(([name, breed]) => readGuide(name, breed as AnyBreed, kind))

type AnyBreed = Breed<Record<string, Shape>, string, string, string>
type AnyKind = Kind<Record<string, Shape>, string, string, string>

function readGuide(name: string, breed: AnyBreed, kind: AnyKind): Guide {
  const { facts, figures, fill } = readFacts(breed, kind)
  const traits = [...(breed.traits ?? []), ...Object.values(facts)]
    .filter((trait) => trait in kind.traits)
    .map((trait) => kind.traits[trait]!)
  const fieldsOf = (lines: Lines) =>
    Object.entries(lines).map(([label, text]) => ({ label, value: typeof text === 'string' ? fill(text) : [...text] }))
  const summary = fill(breed.summary)
  const tags = [...traits.flatMap(({ tag }) => tag ?? []), ...breed.tags]

  const document: BreedKnowledge = {
    name,
    scientificName: breed.scientificName,
    summary,
    temperamentTags: tags,
    tabs: [
      { name: 'overview', sections: [{ fields: fieldsOf(facts) }] },
      ...Object.entries(chaptersOf(breed, traits, kind)).map(([title, lines]) => ({
        name: title,
        sections: [{ fields: fieldsOf(lines) }],
      })),
      {
        name: '新手常犯的错',
        content: breed.mistakes.map(fill).join('\n'),
        // The head of the page shows them; here the text stands in their place.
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

/** The facts of a breed as texts and as numbers, and what puts them into other texts. */
function readFacts(breed: AnyBreed, kind: AnyKind) {
  const facts: Record<string, string> = {}
  const ends: Record<string, string> = {}
  const figures: Guide['figures'] = {}
  for (const [fact, shape] of Object.entries(kind.facts)) {
    const value: string | Figure = breed.facts[fact]!
    if (typeof value === 'string') facts[fact] = value
    else {
      const [from, to = from] = [value].flat() as [number, number?]
      const written = (figure: string | number) => String(shape).replace('$', String(figure))
      figures[fact] = [from, to]
      facts[fact] = written(from === to ? from : `${from}–${to}`)
      ends[`最低${fact}`] = written(from)
      ends[`最高${fact}`] = written(to)
    }
  }
  // A text says "at least" itself.
  const within = (fact: string) => (facts[fact] ?? ends[fact])?.replace('≥ ', '')
  const fill = (text: string) => text.replace(/\{([^{}]+)\}/g, (hole, fact: string) => within(fact) ?? hole)
  return { facts, figures, fill }
}

/** The chapters that have something to say, with what holds for the breed, for some like it, and for its kind. */
function chaptersOf(breed: AnyBreed, traits: Chapters<string>[], { shared }: AnyKind): Record<string, Lines> {
  const layers: Chapters<string>[] = [breed, ...traits, shared]
  const titles = Object.keys(shared)
  const home = titles.find((title) => title !== WARNING)

  const chapters = [...new Set([WARNING, ...titles])].map((title) => {
    const lines = layers.map((layer) => layer[title])
    const told: Lines = Object.assign(
      title === home ? { 老家: breed.origin } : {},
      // They stand in this order; of two with the same name, the nearer to the breed counts.
      ...lines,
      ...lines.toReversed(),
    )
    return [title, Object.fromEntries(Object.entries(told).filter(([, text]) => text))] as const
  })
  return Object.fromEntries(chapters.filter(([, lines]) => Object.keys(lines).length))
}
