import type { Facts } from './facts'
import { type Concern, otherIn } from './concerns'
import { foodAdvice, harmOf } from './foods'
import { adviceFor } from './health'
import { isOfKind, isPlant, type Kind, VOICES } from './kinds'
import { fill, type Lines, speaker } from './lines'
import { FACTUAL, type Matter } from './matters'
import { NEEDS } from './needs'
import { GUILTY, namesPerson } from './signs'
import { AGAIN, ANIMAL_FACTS, PLANT_FACTS, WATER_PLANT_FACTS } from './texts/facts'
import { LEAF } from './texts/plants'
import { ANY_ANIMAL, SHARED } from './texts/talk'
import type { Talk } from './understanding'

/** These open an answer when the message is about something else, too. */
const SOCIAL: Matter[] = ['home', 'hello', 'tired', 'sad', 'angry', 'glad', 'miss', 'love', 'sorry', 'thanks']
/** Moods that one asks after the next time. */
const LINGERING: Matter[] = ['sad', 'tired', 'userIll']

interface Speech {
  talk: Talk
  kind: Kind
  /** How its kind talks, how all like it do, and what is true of them. */
  voice: Lines
  common: Lines
  truths: Lines
  speak: ReturnType<typeof speaker>
}
type Said = (string | false | undefined)[]

/** Who agrees, is on his way or speaks to a doctor has understood. */
const UNDER_WAY = /^(?:[好嗯]的?|知道了|ok|[，。！~ ])+$|^谢谢|路上|出发|在医院|医生说|打[了过通]|救护车|警察/i
const WORSE = /血|一直|不停|越来越|更|好几|又|[三四五六七八九十\d]次|不动|站不/
const below = (line: string | false | undefined) => line && `\n${line}`

/** Questions about care, with the matter under which their companion knows something of its own or has an opinion. */
const QUESTIONS: Partial<Record<Concern, Matter>> = {
  feeding: 'food',
  foodChange: 'food',
  supplements: 'food',
  fertiliser: 'food',
  drinking: 'drink',
  watering: 'water',
  waterChange: 'water',
  tapWater: 'water',
  tds: 'water',
  filter: 'water',
  warmth: 'warm',
  winter: 'warm',
  lamp: 'light',
  sun: 'light',
  bathing: 'groom',
  grooming: 'groom',
  repot: 'groom',
  pruning: 'groom',
  litter: 'litter',
  vaccine: 'shot',
  deworm: 'shot',
  neuter: 'shot',
  checkup: 'doctor',
  walks: 'walk',
  leash: 'walk',
  diet: 'weight',
  company: 'friends',
  damage: 'naughty',
  nipping: 'naughty',
  noise: 'naughty',
  training: 'play',
  noFlowers: 'grow',
  leggy: 'grow',
  space: 'place',
}

/** Matters of which there are records; what they say of a breed stands in the advice. */
const RECORDED: Matter[] = ['food', 'water', 'warm', 'groom', 'shot', 'doctor', 'walk', 'weight']
const OF_BREED = /\{breed/

/** Whether a cry for help may be about the companion itself: it is mentioned, or no person is. */
const isMaybeOfPet = ({ need, shadow }: Talk, kind: Kind) =>
  !isPlant(kind) && (!shadow || shadow === 'help') && (isOfKind(need, [kind]) || !namesPerson(need))

/** What is answered in a way of its own; no jokes where it is serious. */
const OWN_WAYS: Partial<Record<Matter, (speech: Speech) => Said>> = {
  crisis({ kind, talk, speak }) {
    const { text } = adviceFor(kind, 'despair', talk.need)!
    const whomToCall = text.split('\n').find((line) => /\d/.test(line))
    return speak.wasSaidWhole(text) ? [speak.any(SHARED['with-crisis']), below(whomToCall)] : [speak.insist(text)]
  },
  worried: ({ talk, kind, speak }) => [
    speak.again(SHARED.worried),
    speak.again(SHARED['whom-to-call']),
    isMaybeOfPet(talk, kind) && speak.again(SHARED['or-me']),
  ],
  grief: ({ talk, speak }) => [
    speak.any(GUILTY.test(talk.need) ? SHARED.guilt : [], SHARED.grief, SHARED['with-grief']),
  ],
  worry: ({ speak, common }) => [speak.any(SHARED.worry, common.sad)],
  userIll: ({ speak, voice, common }) => [speak.any(SHARED.userIll), speak.any(voice.tired, common.tired)],
  nervous: ({ speak, common }) => [speak.any(SHARED.nervous, common.sad)],
  afraid: ({ speak, common }) => [speak.any(SHARED.afraid, common.sad)],
  userBirthday: ({ speak, voice, common }) => [speak.any(SHARED.userBirthday), speak.any(voice.glad, common.glad)],
  puzzled: ({ speak, voice, common }) => [
    speak.any(voice.other, common.other),
    speak.any(SHARED.puzzled, voice.puzzled),
  ],
  // It may be a picture of a wound.
  picture: ({ speak, voice, common }) => [
    speak.any(voice.picture, common.picture, ANY_ANIMAL.picture),
    speak.first(SHARED['picture-of-illness']),
  ],
  whose: ({ speak, voice }) => [speak.any(SHARED.whose, voice.other)],
  help(speech) {
    const { talk, kind: own, speak, voice, truths } = speech
    const { concern = 'unclear', need, text, shadow, isStaying } = talk
    // Another animal in the house may be ill, or the fish tank may leak.
    const kind = otherIn(need, [own], concern) ?? own
    const { text: general, needsVet, isUrgent } = adviceFor(kind, concern, need) ?? adviceFor(kind, 'unclear')!
    const advice = kind === own ? general : fill(general, NEEDS[kind])
    if (isStaying && UNDER_WAY.test(text)) return stayWith(speech)
    const isMaybeOfUser = isUrgent && !isOfKind(need, [kind])
    const more = [
      concern === 'poisoned' && harmOf(kind, need),
      concern === 'emergency' && isMaybeOfPet(talk, own) && SHARED['or-me']![0],
      isMaybeOfUser && SHARED['or-you']![0],
    ].filter(Boolean)
    if (isStaying)
      return [speak.any(SHARED.firm) ?? speak.again(SHARED.firm), below(speak.repeat([advice, ...more].join('\n')))]
    // Whoever goes on telling is worried: the advice never gets milder.
    const isWorse = shadow === 'help' && needsVet && !isUrgent && WORSE.test(text)
    const matter = kind === own ? QUESTIONS[concern] : undefined
    const recorded = matter && RECORDED.includes(matter) && truths[matter]?.filter((line) => !OF_BREED.test(line))
    return [
      isWorse && `${speak.again(SHARED.worse)}\n`,
      speak.insist([advice, ...more].join('\n')),
      below(matter && (speak.first(recorded || []) ?? speak.any(voice[matter]))),
      below(needsVet && !matter && !isUrgent && kind === own && speak.first(SHARED['for-the-vet'])),
      // It may not be for an animal that there is poison in the house.
      below(shadow === 'crisis' && speak.again(SHARED['whom-to-call'])),
    ]
  },
  edible({ talk, kind, speak, voice }) {
    const advice = foodAdvice(kind, talk.text)
    return advice ? [speak.insist(advice)] : [speak.any(SHARED['cannot-edible']), speak.any(voice.food)]
  },
  promise: ({ speak, talk }) => [speak.any(SHARED[talk.facts.promise ? 'promise' : 'no-promise'])],
  order: ({ speak, voice }) => [speak.any(SHARED.order), speak.any(voice.any)],
  gift: ({ speak, voice, talk }) => [
    speak.first(SHARED.gift),
    speak.any(/玩具|球|窝|垫|衣|毯|笼|缸|灯/.test(talk.facts.gift ?? '') ? voice.play : voice.food),
  ],
  why: ({ talk, speak, voice }) =>
    /怎么(?:办|会|了)|咋/.test(talk.text)
      ? [speak.any(voice.other), speak.any(SHARED.puzzled)]
      : [speak.any(SHARED.why, voice.nod)],
  pal: ({ speak, voice }) => [speak.any(voice.pal, SHARED.pal)],
  other: ({ speak, voice, common }) => [
    Math.random() < 0.6
      ? speak.any(voice.nod, common.nod, voice.other)
      : speak.any(voice.other, common.other, voice.nod),
  ],
  hello: (speech) => [...smallTalk(speech), comeBackTo(speech)],
  home: (speech) => [...smallTalk(speech), comeBackTo(speech)],
}

/** What any companion would say comes in its own manner: with a mood or a nod before it, or a word of its own after it. */
function smallTalk({ talk: { matter, matters }, speak, voice, common }: Speech): Said {
  const own = speak.any(voice[matter], common[matter])
  if (own) return [own]
  const line = speak.any(SHARED[matter])
  if (!line) return [speak.any(voice.other)]
  const mood = SOCIAL.find((one) => matters.includes(one))
  const opening = mood ? speak.any(voice[mood], common[mood]) : line.endsWith('？') && speak.any(voice.nod)
  return [opening, line, !opening && speak.any(voice.any)]
}

/** While something serious lies over the talk, nobody jokes about whatever comes next. */
function stayWith({ talk: { shadow, matter }, speak }: Speech): Said {
  const lines = SHARED[`with-${shadow}`]
  return [
    (matter === 'picture' && shadow === 'help' && speak.any(SHARED['picture-with-help'])) ||
      speak.any(lines) ||
      speak.again(lines),
  ]
}

/** Something true, or that nobody can tell; then what the kind thinks of it. */
function factual({ talk: { matter, matters, isCare }, speak, voice, common, truths }: Speech): Said {
  if (isCare) return [speak.any(SHARED.cared), speak.any(voice[matter], common[matter], voice.any)]
  const untold = speak.isKnown(truths[matter]) ? AGAIN : (voice[`cannot-${matter}`] ?? truths[`cannot-${matter}`])
  const fact = speak.first(truths[matter]) ?? speak.any(untold)
  const mood = SOCIAL.find((one) => one !== matter && matters.includes(one))
  const opening = mood && speak.any(voice[mood], common[mood])
  return [opening, fact, opening && fact ? undefined : speak.any(voice[matter], common[matter], voice.any)]
}

/** What the user said last time, or how long ago that was. */
function comeBackTo({ talk: { lastMatters, facts }, speak }: Speech) {
  const mood = facts.gap ? undefined : LINGERING.find((one) => lastMatters.includes(one))
  return speak.first([...(SHARED[`after-${mood}`] ?? []), ...SHARED.gap!, ...SHARED.promised!])
}

function likeOthers(kind: Kind): Pick<Speech, 'common' | 'truths'> {
  if (!isPlant(kind)) return { common: ANY_ANIMAL, truths: ANIMAL_FACTS }
  if (kind !== 'lotus') return { common: LEAF, truths: PLANT_FACTS }
  // Other plants advise to water seldom.
  return { common: { ...LEAF, water: [], drink: [], food: [] }, truths: WATER_PLANT_FACTS }
}

/** What a companion says to a message. `said` is what companions have said lately: none of it comes again. */
export function answerOf(kind: Kind, talk: Talk, facts: Facts, said: string[]): string {
  const speech = { talk, kind, ...likeOthers(kind), voice: VOICES[kind] as Lines, speak: speaker(facts, said) }
  const { speak, voice, common } = speech
  const answer = talk.isOvershadowed
    ? stayWith
    : (OWN_WAYS[talk.matter] ?? (FACTUAL.includes(talk.matter) ? factual : smallTalk))
  return (
    answer(speech).filter(Boolean).join('') ||
    speak.any(voice.any, common.any) ||
    speak.again(voice.nod, voice.other, voice.any)
  )
}

/** What another one adds in a group; `facts.other` has spoken before. */
export function additionOf(kind: Kind, { matter }: Talk, facts: Facts, said: string[]): string | undefined {
  const voice: Lines = VOICES[kind]
  const speak = speaker(facts, said)
  return LINGERING.includes(matter) ? speak.any(voice[matter], voice.add) : speak.any(voice.add, voice[matter])
}
