import { adviceFor } from './health'
import { isPlant, type Kind } from './kinds'
import { learn } from './likeness'
import type { Matter } from './matters'
import { EXAMPLES } from './texts/examples'
import { SENSES } from './texts/senses'

/**
 * What a message wants help with: a topic of `texts/care.ts` or `crisis`, `grief`, `edible`, `watering`. Or how sure
 * nobody is: `worried` about the user, `unclear` what is wrong with an animal, `puzzled` whether anything is.
 */
export type Concern = string

/** Whoever says so gets help, whatever the rest of the message is about. */
const CRISIS =
  /不想活|自杀|自残|轻生|割腕|结束生命|活着没.{0,2}意思|想(?:去)?死(?!你|我了|他|她|它)|伤害自己|跳楼(?!价|机)|(?:吃|吞).{0,6}安眠药|安眠药.{0,4}[吃吞]/
/** Nearly always an animal in need, when it is not the user who tells it of himself. */
const ALARM =
  /血(?!压|亏|糖|型|拼|汗|站)|骨折|脱臼|昏|晕倒|晕过去|抽搐|抽筋|中毒|误食|误吞|卡住|噎|喘|呼吸|摔|坠楼|撞|蛰|蜇|烫伤|触电|高烧|呕|吐了|拉稀|拉肚|尿不|没尿|不吃|没吃|没精神|站不|脓|死了|要死|快不行|奄奄|救救|难产|休克|瘫|发抖|僵硬|发紫|不动了|肿/
const OF_ONESELF = /^(?:今天|昨天|刚刚?|刚才)?我(?!家|们家|的[猫狗兔鸟鱼龟])/
/** Nobody is consoled over an animal that may still be saved. */
const GONE =
  /死|去世|过世|走了|没了|断气|没气|心跳|不在|葬|埋|火化|骨灰|头七|忌日|彩虹桥|喵星|汪星|天堂|没(?:能)?[救挺熬撑抢]|硬了|凉|冷了|安乐|没醒|再也|闭.{0,3}眼/
/** "Tired to death" and the like: nothing dies of it. */
const EXAGGERATED =
  /([累困饿笑气烦热冷吓急忙丑美帅甜辣酸香吵臭渴挤闷疼痛爱想慕心尬聊吃堵贵])死(?=[我了人啦你他她它]|$)/g

/** A joke about an emergency is worse than a needless question: the less likely small talk is, the more serious we are. */
const STRANGE_TALK = 0.99
const FAMILIAR_TALK = 0.9
const LIKELY_TALK = 0.7
const LIKELY_CONCERN = 0.25
const LIKELY_CRISIS = 0.45
const POSSIBLE_CRISIS = 0.2

const plain = (text: string) => text.toLowerCase().replace(EXAGGERATED, '$1极')

const read = learn(
  Object.entries(EXAMPLES).flatMap(([subject, lines = []]) => lines.map((line) => [subject, plain(line)] as const)),
  SENSES,
)

/**
 * What one of these kinds, or whoever keeps it, needs help with. A message is familiar when there is an answer to it
 * that has nothing to do with concerns.
 */
export function concernIn(text: string, kinds: Kind[], isFamiliar = false): Concern | undefined {
  if (CRISIS.test(text)) return 'crisis'
  const reading = read(plain(text))
  const shareOf = (wanted: Concern) => reading.find(([subject]) => subject === wanted)![1]
  if (shareOf('crisis') >= LIKELY_CRISIS) return 'crisis'
  if (shareOf('crisis') + shareOf('danger') >= POSSIBLE_CRISIS && shareOf('danger') < LIKELY_CRISIS) return 'worried'

  // A fish does not limp.
  const possible = reading.filter(([subject]) => subject === 'talk' || kinds.some((kind) => canHave(kind, subject)))
  const sum = possible.reduce((total, [, share]) => total + share, 0)
  const talk = possible.find(([subject]) => subject === 'talk')![1] / sum
  const [concern, share] = possible.find(([subject]) => subject !== 'talk' && (subject !== 'grief' || GONE.test(text)))!
  if (talk < LIKELY_TALK) return share / sum >= LIKELY_CONCERN ? concern : 'unclear'
  if (talk >= (isFamiliar ? FAMILIAR_TALK : STRANGE_TALK)) return undefined
  return ALARM.test(plain(text)) && !OF_ONESELF.test(text) ? 'unclear' : 'puzzled'
}

/** Whether a kind has something to say to a concern. */
export const canHave = (kind: Kind, concern: Concern) =>
  concern === 'watering' ? isPlant(kind) : ['grief', 'edible'].includes(concern) || !!adviceFor(kind, concern)

/** The matter as which a concern is answered. */
export function matterOf(concern: Concern): Matter {
  if (concern === 'watering') return 'water'
  return (['crisis', 'worried', 'grief', 'edible', 'puzzled'] as const).find((one) => one === concern) ?? 'sick'
}
