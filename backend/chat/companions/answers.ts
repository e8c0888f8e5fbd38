import type { Facts } from './facts'
import { adviceFor, foodAdvice, poisonAdvice } from './health'
import { isPlant, type Kind, VOICES } from './kinds'
import { type Lines, speaker } from './lines'
import { FACTUAL, type Matter } from './matters'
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

/** Important enough to be told again. */
const insist = (advice: string) => [advice, `还是那句话：${advice.replace(/。(?!$)/g, '；')}`]

const WORSE = /血|一直|不停|越来越|更|好几|又|[三四五六七八九十\d]次|不动|站不/
/** Advice that ends with a vet. */
const ANIMAL_ILLNESS = /医生|医院/
const withBreak = (line: string | undefined) => line && `\n${line}`

/** What is answered in a way of its own; no jokes where it is serious. */
const OWN_WAYS: Partial<Record<Matter, (speech: Speech) => Said>> = {
  crisis: ({ speak }) => [speak.first([SHARED.crisis!.join('\n'), ...SHARED.crisis!.slice(1)]) ?? SHARED.crisis![1]],
  grief: ({ speak, common }) => [speak.any(SHARED.grief, common.sad)],
  worry: ({ speak, common }) => [speak.any(SHARED.worry, common.sad)],
  userIll: ({ speak, voice, common }) => [speak.any(SHARED.userIll), speak.any(voice.tired, common.tired)],
  worried: ({ speak }) => [speak.first(SHARED.worried) ?? SHARED.crisis![1]],
  puzzled: ({ speak, voice, common }) => [speak.any(voice.other, common.other), speak.any(SHARED.puzzled)],
  sick({ talk: { concern = 'unclear', text, lastMatters }, kind, speak }) {
    const poison = concern === 'poisoned' ? poisonAdvice(kind, text) : undefined
    const advice = poison ?? adviceFor(kind, concern) ?? adviceFor(kind, 'unclear')!
    // Whoever goes on telling is worried: the advice never gets milder.
    const isWorse = lastMatters[0] === 'sick' && WORSE.test(text) && !isPlant(kind)
    return [
      isWorse && speak.first(SHARED.worse),
      speak.first(insist(advice)) ?? speak.any(SHARED['sick-more']),
      !isPlant(kind) && ANIMAL_ILLNESS.test(advice) && withBreak(speak.first(SHARED['for-the-vet'])),
    ]
  },
  edible({ talk, kind, speak, voice }) {
    const advice = foodAdvice(kind, talk.text)
    return advice
      ? [speak.first(insist(advice)) ?? speak.any(AGAIN)]
      : [speak.any(SHARED['cannot-edible']), speak.any(voice.food)]
  },
  promise: ({ speak, talk }) => [speak.any(SHARED[talk.facts.promise ? 'promise' : 'no-promise'])],
  order: ({ speak, voice }) => [speak.any(SHARED.order), speak.any(voice.any)],
  gift: ({ speak, voice, talk }) => [
    speak.first(SHARED.gift),
    speak.any(/玩具|球|窝|垫|衣|毯|笼|缸|灯/.test(talk.facts.gift ?? '') ? voice.play : voice.food),
  ],
  why: ({ speak, voice }) => [speak.any(SHARED.why), speak.any(voice.any)],
  pal: ({ speak, voice }) => [speak.any(voice.pal, SHARED.pal)],
  other: ({ speak, voice, common }) => [speak.any(voice.other, common.other)],
  hello: (speech) => [...smallTalk(speech), comeBackTo(speech)],
  home: (speech) => [...smallTalk(speech), comeBackTo(speech)],
}

const smallTalk = ({ talk: { matter }, speak, voice, common }: Speech): Said => [
  speak.any(voice[matter], common[matter], voice.other),
]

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
  const answer = OWN_WAYS[talk.matter] ?? (FACTUAL.includes(talk.matter) ? factual : smallTalk)
  return answer(speech).filter(Boolean).join('') || speak.any(voice.any, common.any, AGAIN) || speak.last()
}

/** What another one adds in a group; `facts.other` has spoken before. */
export function additionOf(kind: Kind, { matter }: Talk, facts: Facts, said: string[]): string | undefined {
  const voice: Lines = VOICES[kind]
  const speak = speaker(facts, said)
  return LINGERING.includes(matter) ? speak.any(voice[matter], voice.add) : speak.any(voice.add, voice[matter])
}
