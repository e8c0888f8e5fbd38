import { type Store } from '../../core/store'
import { type Pet } from '../../spaces/homes'
import { type Conversation, conversationsOf, type Message } from '../conversations'
import { type Facts, factsOf } from './facts'
import { adviceFor, foodAdvice } from './health'
import { CALLED, isPlant, type Kind, kindOf, VOICES } from './kinds'
import { fill, speaker } from './lines'
import { FACTUAL, type Matter, mattersIn, topicOf } from './matters'
import { AGAIN, ANIMAL_FACTS, PLANT_FACTS } from './texts/facts'
import { LEAF } from './texts/plants'
import { ANY_ANIMAL, SHARED } from './texts/talk'

export interface Line {
  pet: Pet
  content: string
}

/** How far back a companion remembers what was said. */
const MEMORY = 30
const HOUR = 3_600_000
const DAY = 24 * HOUR

/** These open an answer when the message is about something else, too. */
const SOCIAL: Matter[] = ['home', 'hello', 'tired', 'sad', 'angry', 'glad', 'miss', 'love', 'sorry', 'thanks']
const LINGERING = ['sad', 'tired', 'userIll'] as const
const GIFT =
  /给你(?:们)?(?:带|买|开|做|煮|准备|留|寄)了?(?:个|点|一些|一?[个包盒条袋罐]|好吃的)?([^，。！？,.!?了吗啊呀哦]{2,12})/

/** What the companions of a conversation say to a message: one of them, in a group sometimes a second. */
export function answersTo(store: Store, conversation: Conversation, question: Message): Line[] {
  const conversations = conversationsOf(store)
  const members = conversations.membersOf(conversation)
  const earlier = conversations.messagesOf(conversation).filter(({ id }) => id < question.id)
  const memory = earlier.slice(-MEMORY)
  const text = withoutNames(question.content, members)
  const matters: Matter[] = question.messageType === 'TEXT' ? mattersIn(text) : ['picture']

  const answers: Line[] = []
  for (const { pet, isAdding } of speakersOf(members, question.content, matters)) {
    const said = [...memory.filter(({ senderType }) => senderType !== 'USER'), ...answers].map(({ content }) => content)
    const facts = { ...factsOf(store, pet), ...memoriesIn(memory, question), count: String(earlier.length + 1) }
    const content = isAdding
      ? additionOf(pet, { ...facts, other: answers[0]!.pet.name }, said, matters[0]!)
      : answerOf(pet, facts, said, { text, matters, memory, members })
    if (content) answers.push({ pet, content })
  }
  return answers
}

/** A name may be a word that means something, as 小太阳 or 可乐. */
const withoutNames = (text: string, members: Pet[]) =>
  members.reduce((rest, { name }) => rest.replaceAll(name, '＿'), text).replace(/^[＿，,、 ]+/, '')

// ---- Who answers ----------------------------------------------------------------------------------------------------

/** Whose business a matter is, the likeliest first. */
const CONCERNED: Partial<Record<Matter, Kind[]>> = {
  food: ['cat', 'dog', 'hamster', 'fish'],
  water: ['fish', 'shrimp', 'turtle', 'lotus', 'leaf', 'flower'],
  drink: ['cat', 'dog'],
  warm: ['gecko', 'lizard', 'turtle', 'fish'],
  humid: ['gecko', 'leaf'],
  light: ['flower', 'leaf', 'succulent', 'lizard'],
  sleep: ['cat', 'gecko'],
  night: ['gecko', 'hamster'],
  walk: ['dog'],
  play: ['dog', 'cat'],
  naughty: ['cat', 'dog', 'rabbit'],
  shot: ['dog', 'cat'],
  groom: ['cat', 'dog'],
  grow: ['leaf', 'flower'],
  sad: ['dog', 'cat'],
  home: ['dog'],
  joke: ['bird', 'cat'],
}

/** Whoever is named answers, else whom the matter concerns; at most one other adds to it. */
function speakersOf(members: Pet[], text: string, matters: Matter[]) {
  if (members.length <= 1) return members.map((pet) => ({ pet, isAdding: false }))
  const isSerious = ['crisis', 'grief', 'sick', 'userIll'].includes(matters[0]!)
  const named = members
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => text.indexOf(a.name) - text.indexOf(b.name))
  if (named.length > 1) return named.slice(0, 2).map((pet) => ({ pet, isAdding: false }))
  const called = members.filter((pet) => CALLED[kindOf(pet)].test(text))
  const kinds = matters.flatMap((matter) => CONCERNED[matter] ?? [])
  const concerned = kinds.flatMap((kind) => members.filter((pet) => kindOf(pet) === kind))
  const anybody = members[Math.floor(Math.random() * members.length)]!
  const first = named[0] ?? called[0] ?? concerned[0] ?? anybody
  const others = members.filter((pet) => pet !== first)
  const addsSomebody = !isSerious && (/你们|大家|都/.test(text) || (!named.length && Math.random() < 0.5))
  return [
    { pet: first, isAdding: false },
    ...(addsSomebody ? [{ pet: others[Math.floor(Math.random() * others.length)]!, isAdding: true }] : []),
  ]
}

// ---- What is said ---------------------------------------------------------------------------------------------------

/** What the user has said before that is worth coming back to. */
function memoriesIn(memory: Message[], { sendTime, content }: Message): Facts {
  const own = memory.filter(({ senderType, messageType }) => senderType === 'USER' && messageType === 'TEXT')
  const promise = own.map((one) => GIFT.exec(one.content)?.[1]).findLast(Boolean)
  const gap = own.length ? Math.floor((sendTime - own.at(-1)!.sendTime) / DAY) : 0
  return {
    gift: GIFT.exec(content)?.[1],
    promise,
    gap: gap >= 2 ? String(gap) : undefined,
  }
}

interface Occasion {
  /** Without the names of the members. */
  text: string
  matters: Matter[]
  memory: Message[]
  members: Pet[]
}

/** First the matter, with what is true of it or that nobody can tell; then the manner of its kind. */
function answerOf(pet: Pet, known: Facts, said: string[], { text, matters, memory, members }: Occasion): string {
  const kind = kindOf(pet)
  const voice = VOICES[kind]
  const common = isPlant(kind) ? LEAF : ANY_ANIMAL
  const own = memory.filter(({ senderType, messageType }) => senderType === 'USER' && messageType === 'TEXT')
  const mattersBefore = own.map(({ content }) => mattersIn(withoutNames(content, members)))

  const isFollowUp = matters[0] === 'why' || /^(?:那)?(?:你|它)呢/.test(text.trim())
  const before = mattersBefore.findLast(([first]) => first !== 'why')?.[0]
  const matter: Matter = isFollowUp && before && before !== 'other' ? before : matters[0]!

  const times = mattersBefore.filter(([first]) => first === matter).length + 1
  const facts = Object.fromEntries(
    Object.entries({ ...known, topic: topicOf(text), times: times > 2 ? String(times) : undefined }).filter(
      ([, value]) => value !== undefined,
    ),
  )
  const speak = speaker(facts, said)

  if (matter === 'crisis') return SHARED.crisis!.join('\n')
  if (matter === 'grief') return speak.any(SHARED.grief) ?? speak.any(voice.sad, common.sad) ?? '我在。'
  if (matter === 'order') return [speak.any(SHARED.order), speak.any(voice.any)].filter(Boolean).join('')
  if (matter === 'userIll')
    return [speak.any(SHARED.userIll), speak.any(voice.tired, common.tired)].filter(Boolean).join('')
  if (matter === 'sick') {
    const told = isFollowUp ? `${own.at(-1)?.content ?? ''} ${text}` : text
    const more = [SHARED['sick-visit'], SHARED['sick-water'], SHARED['sick-home']].flatMap((lines) => lines ?? [])
    const advice = speak.first([adviceFor(kind, told), adviceFor(kind, '')]) ?? speak.any(SHARED['sick-more'])
    return [advice, speak.first(isPlant(kind) ? [] : more)].filter(Boolean).join('\n')
  }
  if (matter === 'edible') {
    const advice = foodAdvice(kind, text)
    if (advice) return fill(advice, {})
    return [speak.any(SHARED['cannot-edible']), speak.any(voice.food)].filter(Boolean).join('')
  }

  const parts: (string | undefined)[] = []
  const social = SOCIAL.find((one) => one !== matter && matters.includes(one))
  if (social) parts.push(speak.any(voice[social], common[social]))

  if (matter === 'gift') parts.push(speak.first(SHARED.gift), speak.any(voice.food))
  else if (FACTUAL.includes(matter)) {
    const truths = isPlant(kind) ? PLANT_FACTS : ANIMAL_FACTS
    const fact =
      speak.first(truths[matter]) ??
      (speak.isKnown(truths[matter]) ? speak.any(AGAIN) : speak.any(truths[`cannot-${matter}`]))
    parts.push(fact)
    if (!social || !fact) parts.push(speak.any(voice[matter], common[matter], voice.any))
  } else if (isFollowUp) parts.push(speak.any(SHARED.why), speak.any(voice.any))
  else {
    const onTopic = voice.other?.filter((line) => line.includes('{topic}'))
    parts.push(
      speak.any(
        voice[matter === 'other' ? 'none' : matter],
        common[matter === 'other' ? 'none' : matter],
        onTopic,
        voice.other,
        common.other,
      ),
    )
    if (matter === 'hello' || matter === 'home') parts.push(recollection(speak, mattersBefore.at(-1), facts))
  }
  return (
    parts.filter(Boolean).join('') ||
    speak.any(voice.any, common.any, AGAIN) ||
    `我们已经说过${facts.count}句话了，这一句我也收着。`
  )
}

/** Comes back to what the user said last time. */
function recollection(speak: ReturnType<typeof speaker>, lastMatters: Matter[] | undefined, facts: Facts) {
  const mood = facts.gap ? undefined : LINGERING.find((one) => lastMatters?.includes(one))
  return speak.first([...((mood && SHARED[`after-${mood}`]) ?? []), ...(SHARED.gap ?? []), ...(SHARED.promised ?? [])])
}

function additionOf(pet: Pet, facts: Facts, said: string[], matter: Matter) {
  const voice = VOICES[kindOf(pet)]
  const speak = speaker(facts, said)
  return speak.any(voice.add) ?? speak.any(voice[matter])
}
