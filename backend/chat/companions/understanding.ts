import { type Pet, PETS } from '../../spaces/homes'
import type { Store } from '../../core/store'
import type { Message } from '../conversations'
import {
  type Concern,
  concernIn,
  dayOf,
  isChat,
  isDeadly,
  isIllness,
  isOfDay,
  isOfPeople,
  isOpen,
  isQuestion,
  isUnsure,
} from './concerns'
import type { Facts } from './facts'
import { harmOf, isFood } from './foods'
import { isOfKind, type Kind, kindOf } from './kinds'
import { type Matter, mattersIn } from './matters'
import { isOfSomebody } from './signs'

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

/** Tells more of what was told before. */
const BLOODY = /^.{0,3}血.{0,2}$/

/** Nobody is wished a good night whose cat will not live to see the morning. */
const PUT_OFF = /明[天早]|[早晚]上再|再[说看等]|睡了|晚安|太贵|没钱|不去|来得及/

/** Of what was said before only the beginning is read again. */
const GIST = 200

/** Poison in the house, a swollen eye: after fear for a person it is his, unless another or an animal is named. */
function ofWhom(concern: Concern | undefined, shadow: Shadow, text: string, kinds: Kind[]): Concern | undefined {
  if (isOfKind(text, kinds) || !(isIllness(concern) || concern === 'emergency')) return concern
  return shadow === 'crisis' && !isOfSomebody(text) ? 'crisis' : 'emergency'
}

interface Reading {
  matters: Matter[]
  concern?: Concern
}

/** What a text is about, the weightiest first, and what it wants help with. */
function read(named: string, kinds: Kind[], told: string[], earlier: Reading[]): Reading {
  const text = withoutCall(named)
  const matters = mattersIn(text)
  const shadow = shadowIn(earlier)
  // Then somebody has been told whom to call.
  const isHelped = !!shadow && !['help', 'grief'].includes(shadow)
  // Once somebody was asked about it, what was told before doesn't count again.
  const asked = earlier.findLastIndex(({ concern = 'talk' }) => concern === 'worried' || isOfPeople(concern))
  const before = isHelped ? [] : told.slice(Math.max(asked, 0), earlier.length)
  const { concern: likely, mood } = concernIn(named, kinds, before)
  const concern = isHelped && shadow !== 'worried' ? ofWhom(likely, shadow, named, kinds) : likely
  if (mood) return { matters: [mood, ...matters] }
  const isBare = matters[0] === 'why' && text.length <= BARE
  if (isBare && (isOpen(concern) || isQuestion(concern!))) return { matters }
  if (isOpen(concern) && (CARE.test(text) || PLAIN.includes(matters[0]!))) return { matters }
  if (isUnsure(concern) && GREETINGS.includes(matters[0]!)) return { matters }
  // "Carrots every day?" needs no verb to be understood.
  if ((concern ? isOpen(concern) : FED.test(text)) && ASKING.test(text) && kinds.some((kind) => isFood(kind, text)))
    return { matters: ['edible', ...matters], concern: 'edible' }
  if (isOpen(concern) && EATEN.test(text) && kinds.some((kind) => harmOf(kind, text)))
    return { matters: ['whose', ...matters], concern: 'whose' }
  // What says nothing itself goes on with what was told before, unless that was serious.
  const isGoingOn = !shadow && matters[0] === 'other'
  const day = concern || ASKED.test(text) ? undefined : dayOf(named, isGoingOn ? before : [])
  if (day) return { matters: [day, ...matters] }
  if (!concern) return { matters }
  return { matters: [matterOf(concern), ...matters], concern }
}

/** The matter as which a concern is answered. */
const matterOf = (concern: Concern): Matter =>
  (['crisis', 'worried', 'grief', 'edible', 'whose', 'puzzled'] as const).find((one) => one === concern) ?? 'help'

/** What is so serious that it lies over the talk for a while, and for how many of the user's messages. */
const SHADOWS = { crisis: 6, danger: 4, swindled: 4, worried: 1, grief: 6, help: 3 }
export type Shadow = keyof typeof SHADOWS
/** Who has told of an illness and says one of these still thinks of it. */
const VAGUE: Matter[] = ['yes', 'no', 'thanks', 'sorry', 'why', 'other', 'puzzled', 'picture', 'sad']

function shadowOf({ concern }: Reading): Shadow | undefined {
  if (isUnsure(concern) || isQuestion(concern!)) return undefined
  const own = (['crisis', 'swindled', 'worried', 'grief'] as const).find((one) => one === concern)
  return own ?? (isOfPeople(concern!) ? 'danger' : 'help')
}

const shadowIn = (earlier: Reading[]) =>
  earlier
    .slice(-SHADOWS.crisis)
    .map(shadowOf)
    .reverse()
    .find((one, distance) => one && distance < SHADOWS[one])

/** A message together with what was said before it. */
export interface Talk {
  /** Without the names of those who take part. */
  text: string
  /** What it is about, the weightiest first. */
  matters: Matter[]
  /** The first of them; for "why?" what the talk was about before. */
  matter: Matter
  isFollowUp: boolean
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
  const earlier: Reading[] = []
  const told = own.map(({ content }) => plain(content.slice(0, GIST)))
  for (const one of told) earlier.push(read(one, kinds, told, earlier))

  const named = plain(question.content)
  const text = withoutCall(named)
  const pal = store
    .open(PETS)
    .where('owner', question.owner)
    .find((pet) => text.includes(pet.name) && !members.includes(pet))
  let { matters, concern }: Reading =
    question.messageType === 'TEXT' ? read(named, kinds, told, earlier) : { matters: ['picture'] }
  if (pal && ['other', 'puzzled', 'why'].includes(matters[0]!)) matters = ['pal', ...matters]

  const shadow = shadowIn(earlier)
  const before = earlier.findLast((one) => (shadow ? !isUnsure(one.concern) : one.matters[0] !== 'why'))
  const isPutOff = shadow === 'help' && isDeadly(before?.concern) && isUnsure(concern) && PUT_OFF.test(text)
  const isMore = isOpen(concern) && MORE.test(text) && !!before?.concern && isQuestion(before.concern)
  const isFollowUp = isPutOff || matters[0] === 'why' || FOLLOW_UP.test(text) || BLOODY.test(text) || isMore
  const isAboutBefore = isFollowUp && before && !['other', 'puzzled', 'whose'].includes(before.matters[0]!)
  const matter = (isAboutBefore ? before : { matters }).matters[0]!
  if (isAboutBefore) concern = before.concern

  /** Something else is spoken of; who may be in danger has to chat on for that. A taxi may be the one to the vet. */
  const isLifted = () =>
    shadow === 'help'
      ? !VAGUE.includes(matter) && !isOfDay(matter)
      : ['worried', 'danger', 'swindled'].includes(shadow!) && isChat([...told, named], kinds)

  const core = coreOf(question.content)
  const times = core ? own.filter(({ content }) => coreOf(content) === core).length + 1 : 1
  const gap = own.length ? Math.floor((question.sendTime - own.at(-1)!.sendTime) / DAY) : 0
  return {
    text,
    matters,
    matter,
    isFollowUp,
    concern,
    need: isAboutBefore ? told[earlier.indexOf(before)]! : text,
    shadow,
    alarm: own.findLast((_, place) => ['crisis', 'worried'].includes(earlier[place]!.concern ?? ''))?.id,
    isOvershadowed: !!shadow && isUnsure(concern) && !isLifted(),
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
