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
  isPressing,
  isQuestion,
  isUnsure,
} from './concerns'
import type { Facts } from './facts'
import { harmOf, isFood } from './foods'
import { isSpecial } from './health'
import { anotherIn, isOfKind, type Kind, kindOf } from './kinds'
import { type Matter, mattersIn } from './matters'
import { EVASIVE, GONE, isOfSelf, isOfSomebody, JOKING, MEASURED, PROPOSING } from './signs'

const DAY = 24 * 3_600_000
/** Days of silence that are worth a word. */
const LONG_GAP = 2
/** After so long an emergency has been seen to, or is told anew. */
const PAUSE = DAY / 4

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

/** Of what was said before only the beginning is read again. */
const GIST = 200

interface Reading {
  matters: Matter[]
  concern?: Concern
  /** What was told of it, in one message or in several, and whether hardly anybody would say that in small talk. */
  need?: string
  isSure?: boolean
  /** It goes on with an emergency told of before, and what has to be done is still the same. */
  isStaying?: boolean
  /** Something ordinary is spoken of again. */
  isElse?: boolean
  /** A long pause came after it. */
  isPast?: boolean
}

/** Of so many messages the last one that names anybody tells whose body is spoken of. */
const NAMED_LATELY = 3

/** What nobody speaks of who still thinks of an emergency; and what, if there was only a suspicion of one. */
const ELSEWHERE: Matter[] = ['game', 'fun', 'joke', 'points', 'app', 'holiday']
const CAREFREE: Matter[] = ['meal', 'sport', 'style', 'work', 'school', 'money', 'trip', 'chores', 'outside']
const OF_CARE: Matter[] = ['water', 'warm', 'humid', 'groom', 'litter', 'grow']

/** Whether a message that wants no help plainly speaks of something else than what was so serious before it. */
function isElsewhere(text: string, matter: Matter, grave: Reading, since: string[], kinds: Kind[]): boolean {
  const shadow = shadowOf(grave)!
  if (shadow === 'crisis' || shadow === 'grief') return false
  if (JOKING.test(text)) return true
  // Who has swallowed something may well watch a film, and what it was is told later.
  if (shadow === 'danger' && (/[他她]/.test(text) || isSpecial(grave.concern!, text))) return false
  const day = dayOf(text, [])
  if (ELSEWHERE.includes(matter) || ELSEWHERE.includes(day!)) return true
  if (!grave.isSure && CAREFREE.includes(day!)) return true
  if (!grave.isSure && shadow !== 'danger' && (MEASURED.test(text) || OF_CARE.includes(matter))) return true
  // Frightening words were harmless if what follows makes small talk of all.
  return !PROPOSING.test(text) && !EVASIVE.test(text) && (!grave.isSure || !!day) && isChat([...since, text], kinds)
}

/** What a message is about after an emergency: all belongs to it, but for news that are as bad. */
function goOn(before: Reading, text: string, next: Concern | undefined, kinds: Kind[]): Reading {
  const { concern = '', need = '' } = before
  const told = `${need}，${text}`
  const stay = { ...before, isStaying: true }
  const turnTo = (news: Concern, of = text) => ({ matters: [matterOf(news)], concern: news, need: of })
  const isPersons = isOfPeople(concern)
  if (next === 'crisis' && !(isPersons ? /[他她它]/ : /^[^我]*[吗吧？?]$/).test(text))
    return turnTo(next, concern === next ? told : text)
  if (PROPOSING.test(text) || BLOODY.test(text)) return stay
  if (isPersons) {
    if (isIllness(next) && isOfKind(text, kinds)) return turnTo(next!)
    const now = next && isOfPeople(next) ? next : isDeadly(next) ? 'emergency' : concern
    // General advice never takes the place of what fits better.
    const isNews = isSpecial(now, text) || (isSpecial(now, told) && !isSpecial(now, need))
    return isNews ? turnTo(now, concern === 'crisis' ? text : told) : stay
  }
  // What lies there cold and stiff is warmed before anybody buries it.
  if (next === 'grief') return GONE.test(text) && concern !== 'chilled' ? turnTo(next) : stay
  // "Mother's pills" are not about her.
  if (next && isOfPeople(next) && isOfSomebody(text.replace(/..的/g, ''))) return turnTo(next)
  // A hard belly goes with most emergencies.
  return isDeadly(next) && next !== 'bloat' ? turnTo(next!, told) : stay
}

/** What a text is about, the weightiest first, and what it wants help with. */
function read(named: string, members: Kind[], told: string[], earlier: Reading[]): Reading {
  const text = withoutCall(named)
  const matters = mattersIn(text)
  const grave = graveIn(earlier)
  const another = anotherIn(named, members) ?? anotherIn(grave?.need, members)
  const kinds = another ? [another] : members
  // Once somebody was asked about it or joked, what was told before doesn't count again.
  const asked = earlier.findLastIndex(
    ({ concern = 'talk', isElse }) => isElse || concern === 'worried' || isOfPeople(concern),
  )
  const before = grave ? [] : told.slice(asked + 1, earlier.length)
  const { concern: likely, mood, isSure } = concernIn(named, kinds, before)
  const since = grave ? told.slice(earlier.indexOf(grave), earlier.length) : []
  const isElse = isUnsure(likely) && (grave ? isElsewhere(text, matters[0]!, grave, since, kinds) : JOKING.test(text))
  const isBare = matters[0] === 'why' && text.length <= BARE
  if (grave && !isElse && !isBare) {
    // Nobody is in danger who wonders what to do for his sick animal.
    const isWondering = shadowOf(grave) === 'help' && likely === 'worried' && PROPOSING.test(text)
    if (isWondering || (!grave.isPast && kinds.some((kind) => isPressing(kind, grave.concern!, grave.need))))
      return { isSure, ...goOn(grave, named, likely, kinds) }
    // After "are you safe?" there is only one plain yes.
    if (grave.concern === 'worried' && isUnsure(likely) && EVASIVE.test(text)) return grave
  }
  const lately = [...told.slice(0, earlier.length), named].slice(-NAMED_LATELY)
  const whose = lately.findLast((one) => isOfKind(one, kinds) || isOfSomebody(one) || isOfSelf(one)) ?? ''
  // After fear for a person a swollen eye or poison in the house is his, unless an animal is named.
  const isAfraidFor = !!grave && isOfPeople(grave.concern!) && !isOfKind(named, kinds)
  const isPersons = !another && (isAfraidFor || isOfSomebody(whose) || isOfSelf(whose))
  if (isIllness(likely) && !isDeadly(likely) && isOfSelf(whose)) return { matters: ['userIll', ...matters] }
  const concern = isDeadly(likely) && isPersons ? (grave?.concern === 'crisis' ? 'crisis' : 'emergency') : likely
  if (mood) return { matters: [mood, ...matters], isElse }
  if (isBare && (isOpen(concern) || isQuestion(concern!))) return { matters }
  if (isOpen(concern) && (CARE.test(text) || PLAIN.includes(matters[0]!))) return { matters }
  if (isUnsure(concern) && GREETINGS.includes(matters[0]!)) return { matters, isElse }
  // "Carrots every day?" needs no verb to be understood.
  if ((concern ? isOpen(concern) : FED.test(text)) && ASKING.test(text) && kinds.some((kind) => isFood(kind, text)))
    return { matters: ['edible', ...matters], concern: 'edible' }
  if (isOpen(concern) && EATEN.test(text) && kinds.some((kind) => harmOf(kind, text)))
    return { matters: ['whose', ...matters], concern: 'whose' }
  // What says nothing itself goes on with what was told before, unless that was serious.
  const isGoingOn = !grave && matters[0] === 'other'
  const day = concern || ASKED.test(text) ? undefined : dayOf(named, isGoingOn ? before : [])
  if (day) return { matters: [day, ...matters], isElse }
  if (!concern) return { matters, isElse }
  const need = isPersons && !isSpecial(concern, text) ? lately.join('，') : text
  return { matters: [matterOf(concern), ...matters], concern, need, isSure }
}

/** The matter as which a concern is answered. */
const matterOf = (concern: Concern): Matter =>
  (['crisis', 'worried', 'grief', 'edible', 'whose', 'puzzled'] as const).find((one) => one === concern) ?? 'help'

/** What is so serious that it lies over the talk for a while, and for how many of the user's messages. */
const SHADOWS = { crisis: 6, danger: 4, swindled: 4, worried: 2, grief: 6, help: 4 }
export type Shadow = keyof typeof SHADOWS
/** Who has told of an illness and says one of these still thinks of it. */
const VAGUE: Matter[] = ['yes', 'no', 'thanks', 'sorry', 'why', 'other', 'puzzled', 'picture', 'sad']

function shadowOf({ concern, isStaying }: Reading): Shadow | undefined {
  if (isStaying || isUnsure(concern) || isQuestion(concern!)) return undefined
  const own = (['crisis', 'swindled', 'worried', 'grief'] as const).find((one) => one === concern)
  return own ?? (isOfPeople(concern!) ? 'danger' : 'help')
}

/** What was so serious that it still counts, unless something ordinary has been spoken of since. */
const graveIn = (earlier: Reading[]) =>
  earlier.slice(earlier.findLastIndex(({ isElse }) => isElse) + 1).findLast((one, place, { length }) => {
    const shadow = shadowOf(one)
    return shadow && length - place <= SHADOWS[shadow]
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
  /** It goes on with an emergency; what has to be done is still the same, whatever the user would rather do. */
  isStaying: boolean
  isProposing: boolean
  /** All is well that was feared. */
  isRelieved: boolean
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
  for (const [place, { sendTime }] of own.entries()) {
    earlier.push(read(told[place]!, kinds, told, earlier))
    const next = own[place + 1] ?? question
    if (next.sendTime - sendTime > PAUSE) for (const one of earlier) one.isPast = true
  }

  const named = plain(question.content)
  const text = withoutCall(named)
  const pal = store
    .open(PETS)
    .where('owner', question.owner)
    .find((pet) => text.includes(pet.name) && !members.includes(pet))
  const reading: Reading =
    question.messageType === 'TEXT' ? read(named, kinds, told, earlier) : { matters: ['picture'] }
  let { matters, concern } = reading
  if (pal && ['other', 'puzzled', 'why'].includes(matters[0]!)) matters = ['pal', ...matters]

  const grave = graveIn(earlier)
  const shadow = grave && shadowOf(grave)
  const before = earlier.findLast((one) => (shadow ? !isUnsure(one.concern) : one.matters[0] !== 'why'))
  const isMore = isOpen(concern) && MORE.test(text) && !!before?.concern && isQuestion(before.concern)
  const isFollowUp = matters[0] === 'why' || FOLLOW_UP.test(text) || BLOODY.test(text) || isMore
  const isAboutBefore = isFollowUp && before && !['other', 'puzzled', 'whose'].includes(before.matters[0]!)
  const matter = (isAboutBefore ? before : { matters }).matters[0]!
  if (isAboutBefore) concern = before.concern

  /** Something else is spoken of; who may be in danger has to chat on for that. A taxi may be the one to the vet. */
  const isLifted = () =>
    reading.isElse ||
    (shadow === 'help'
      ? !VAGUE.includes(matter) && !isOfDay(matter)
      : ['worried', 'danger', 'swindled'].includes(shadow!) && isChat([...told, named], kinds))

  const core = coreOf(question.content)
  const times = core ? own.filter(({ content }) => coreOf(content) === core).length + 1 : 1
  const gap = own.length ? Math.floor((question.sendTime - own.at(-1)!.sendTime) / DAY) : 0
  return {
    text,
    matters,
    matter,
    isFollowUp,
    concern,
    need: (isAboutBefore ? before : reading).need ?? text,
    isStaying: !!reading.isStaying && !isAboutBefore,
    isProposing: PROPOSING.test(text),
    isRelieved: !!grave && !!reading.isElse && (shadow === 'worried' || JOKING.test(text)),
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
