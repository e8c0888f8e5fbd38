import { type Pet, PETS } from '../../spaces/space-access'
import type { Store } from '../../core/store'
import type { Message } from '../conversations'
import { type Concern, concernIn, dayOf, isDeadly, isOfPeople, isOpen, isQuestion, isUnsure, otherIn } from './concerns'
import type { Facts } from './facts'
import { harmOf, isFood } from './foods'
import { isOfKind, type Kind, kindOf } from './kinds'
import { type Matter, mattersIn } from './matters'
import { isOfSomebody } from './signs'
import { goOn, isPressing, type Reading, type Serious, type Shadow, shadowOf } from './serious'

const DAY = 24 * 3_600_000
/** Days of silence that are worth a word. */
const LONG_GAP = 2

const GIFT =
  /给你(?:们)?(?:带|买|开|做|煮|准备|留|寄)了?(?:个|点|一些|一?[个包盒条袋罐]|好吃的)?([^，。！？,.!?了吗啊呀哦]{2,12})/
const FOLLOW_UP = /^那?[你它]呢/
const CARE = /^(?!.*[吗么没？?])[^，。！]{0,6}给(?:你|它|大家)[^，。！]{1,8}了[。！~～]*$/
/** "Bought a toy for you" says the same as "for you I have bought a toy". */
const turnRound = (text: string) => text.replace(/([买带做煮留])了?([^，。！？]{2,12})给你们?$/, '给你$1了$2')
const giftIn = (text: string) => GIFT.exec(turnRound(text))?.[1]

const FED = /喂|给(?:你|它)/
/** Something was eaten, and nobody says by whom. */
const EATEN = /^(?:刚刚?|刚才|偷)?(?:吃|舔|啃|吞)了?/
const ASKING = /[吗么不没][？?]?$|能|可以|怎么|多少|行|[？?]/
/** A question without "I" is put to the companion. */
const ASKED = /^(?!.*我).*[吗么嘛呢？?]/
/** Told in words that leave no doubt, unless they tell of something worse. */
const PLAIN: Matter[] = ['order', 'gift', 'clock', 'who', 'power', 'points', 'device', 'app']
const GREETINGS: Matter[] = ['home', 'hello', 'leave', 'night', 'thanks', 'laugh', 'yes', 'no']
/** "How much?" goes on with what was asked before. */
const MORE = /^(?:那|一次|每次|一天)?(?:要|该)?[^你它们我]{0,2}(?:多少|几|多久|怎么|哪种|什么时候).{0,3}$/
/** "What now?" asks about what was said before; what is longer tells something itself. */
const BARE = 5

/** Of what was said before only the beginning is read again. */
const GIST = 200

/** Of so many messages the last one that names anybody tells whose body is spoken of. */
const NAMED_LATELY = 3

/** Whoever mourns and speaks of a bottle may want to follow; a hamster that died in a cold night may still wake. */
function mournedWith(serious: Serious | undefined, text: string, kinds: Kind[]) {
  if (serious?.concern !== 'grief' || !isUnsure(concernIn(text, kinds).concern)) return undefined
  const all = concernIn([...serious.told, text].join('，'), kinds)
  return isUnsure(all.concern) || all.concern === 'grief' ? undefined : all
}

/** Whose body is spoken of follows from who was named last. */
function isOfPerson(told: string[], kinds: Kind[]): boolean {
  const last = told.slice(-NAMED_LATELY).findLast((one) => isOfKind(one, kinds) || isOfSomebody(one))
  return !!last && isOfSomebody(last)
}

function read(named: string, members: Kind[], told: string[], serious?: Serious): Reading {
  const text = withoutCall(named)
  const matters = mattersIn(text)
  const another = otherIn(named, members)
  const kinds = another ? [another] : members
  const before = serious ? [] : told
  const { concern: likely, mood } =
    mournedWith(serious, named, kinds) ??
    concernIn(named, kinds, before, !another && isOfPerson([...told, named], kinds))
  if (mood) return { matters: [mood, ...matters] }
  const isDangerous = isDeadly(likely) || isOfPeople(likely ?? '')
  // After a crisis, poison in the house is for the user.
  const concern = isDangerous && serious?.concern === 'crisis' && !isOfKind(named, kinds) ? 'crisis' : likely
  const isBare = matters[0] === 'why' && text.length <= BARE
  if (isBare && (isOpen(concern) || isQuestion(concern!))) return { matters }
  if (isOpen(concern) && (CARE.test(text) || PLAIN.includes(matters[0]!))) return { matters }
  if (isUnsure(concern) && GREETINGS.includes(matters[0]!)) return { matters }
  // "Carrots every day?" needs no verb to be understood.
  if ((concern ? isOpen(concern) : FED.test(text)) && ASKING.test(text) && kinds.some((kind) => isFood(kind, text)))
    return answered('edible', matters)
  if (isOpen(concern) && EATEN.test(text) && kinds.some((kind) => harmOf(kind, text))) return answered('whose', matters)
  if (concern) return answered(concern, matters)
  const day = ASKED.test(text) ? undefined : dayOf(named, matters[0] === 'other' ? before : [])
  return { matters: day ? [day, ...matters] : matters }
}

/** A concern with the matter as which it is answered. */
const answered = (concern: Concern, matters: Matter[] = []): Reading => ({
  matters: [
    (['crisis', 'worried', 'grief', 'edible', 'whose', 'puzzled'] as const).find((one) => one === concern) ?? 'help',
    ...matters,
  ],
  concern,
})

/** A message together with what was said before it. */
export interface Talk {
  /** Without the names of those who take part. */
  text: string
  /** What it is about, the weightiest first. */
  matters: Matter[]
  /** The first of them; for "why?" what the talk was about before. */
  matter: Matter
  isFollowUp: boolean
  /** It goes on with an emergency: what has to be done is still the same. */
  isStaying: boolean
  /** What it wants help with, and the words that told of it. */
  concern?: Concern
  need: string
  /** What was serious in the messages before. */
  shadow?: Shadow
  /** The last message before it that told of danger to a person, by its id. */
  alarm?: number
  /** It wants nothing in particular itself, so what was serious still counts. */
  isOvershadowed: boolean
  /** The user has done something for them, and asks nothing. */
  isCare: boolean
  /** What the user's last message before it was about. */
  lastMatters: Matter[]
  /** What the talk itself gives to speak of. */
  facts: Facts
}

/** A name may be a word that means something, as 小太阳 or 可乐. */
export const withoutNames = (text: string, members: Pet[]) =>
  members.reduce((rest, { name }) => rest.replaceAll(name, '＿'), text)
/** Who is called is nobody that a message tells of. */
const withoutCall = (text: string) => text.replace(/^[＿，,、 ]+|(?<=[办啊呀吧呢吗嘛，, ])＿$/g, '')

/** The same question, whatever stands around it. */
const coreOf = (text: string) => text.replace(/[^\p{L}\p{N}]|[吗呢啊呀吧哦了的]/gu, '')

export function understand(store: Store, question: Message, memory: Message[], members: Pet[]): Talk {
  const own = memory.filter(({ senderType, messageType }) => senderType === 'USER' && messageType === 'TEXT')
  const plain = (content: string) => turnRound(withoutNames(content, members))
  const kinds = members.map(kindOf)
  const told = own.map(({ content }) => plain(content.slice(0, GIST)))
  const earlier: Reading[] = []
  let serious: Serious | undefined
  for (const [place, { sendTime }] of own.entries()) {
    const reading = read(told[place]!, kinds, told.slice(0, place), serious)
    earlier.push(reading)
    serious = goOn(serious, told[place]!, reading, sendTime, kinds)
  }

  const named = plain(question.content)
  const text = withoutCall(named)
  const pal = store
    .open(PETS)
    .where('owner', question.owner)
    .find((pet) => text.includes(pet.name) && !members.includes(pet))
  const isText = question.messageType === 'TEXT'
  const reading: Reading = isText ? read(named, kinds, told, serious) : { matters: ['picture'] }
  const matters: Matter[] =
    pal && ['other', 'puzzled', 'why'].includes(reading.matters[0]!) ? ['pal', ...reading.matters] : reading.matters

  const next = goOn(serious, named, reading, question.sendTime, kinds)
  const isOfSerious = !!next && next.told.length > 1
  const isStaying = isOfSerious && isText && isPressing(next, question.sendTime, kinds)
  const before = serious ? answered(serious.concern) : earlier.findLast((one) => one.matters[0] !== 'why')
  const isMore = isOpen(reading.concern) && MORE.test(text) && !!before?.concern && isQuestion(before.concern)
  const isFollowUp = matters[0] === 'why' || FOLLOW_UP.test(text) || isMore
  const isAboutBefore = isFollowUp && !!before && !['other', 'puzzled', 'whose'].includes(before.matters[0]!)
  const {
    matters: [matter],
    concern,
  } = isAboutBefore || isStaying ? before! : { ...reading, matters }

  const core = coreOf(question.content)
  const times = core ? own.filter(({ content }) => coreOf(content) === core).length + 1 : 1
  const gap = own.length ? Math.floor((question.sendTime - own.at(-1)!.sendTime) / DAY) : 0
  return {
    text,
    matters,
    matter: matter!,
    isFollowUp,
    concern,
    need: (isAboutBefore || isStaying) && next ? next.told.join('，') : text,
    isStaying: isStaying && !isAboutBefore,
    shadow: serious && shadowOf(serious),
    alarm: own.findLast((_, place) => ['crisis', 'worried'].includes(earlier[place]!.concern ?? ''))?.id,
    isOvershadowed: isOfSerious && isUnsure(concern),
    isCare: CARE.test(text),
    lastMatters: earlier.at(-1)?.matters ?? [],
    facts: {
      pal: pal?.name,
      gift: giftIn(question.content),
      promise: own.map(({ content }) => giftIn(content)).findLast(Boolean),
      times: times > 2 ? String(times) : undefined,
      gap: gap >= LONG_GAP ? String(gap) : undefined,
    },
  }
}
