import { adviceFor } from './health'
import type { Kind } from './kinds'
import { learn, type Reader, type Reading } from './likeness'
import type { Matter } from './matters'
import { CARE } from './texts/examples/care'
import { ILLNESS } from './texts/examples/illness'
import { IN_NEED } from './texts/examples/people'
import { TALK } from './texts/examples/talk'
import { SENSES } from './texts/senses'

/**
 * What a message wants help with: a topic of `texts/care/`, or `crisis` or `grief`. Or how sure nobody is: `worried`
 * about the user, `unclear` what is wrong with an animal, `puzzled` whether anything is.
 */
export type Concern = string

/** Whoever says so gets help, whatever the rest of the message is about. */
const CRISIS =
  /不想活|自杀|自残|轻生|割腕|结束生命|活着没.{0,2}意思|想(?:去)?死(?!你|我了|他|她|它)|伤害自己|跳楼(?!价|机)|(?:吃|吞).{0,6}安眠药|安眠药.{0,4}[吃吞]|kill myself|suicid|want to die|bu xiang huo|xiang si/
/** Without one of these words it takes more to believe that somebody is in danger. */
const DARK =
  /死|si掉|活|huo|亡|自残|轻生|伤害|割|划了|划几|划的|刀|药|片|吞|楼|天台|阳台|窗|栏杆|桥|江|河|水库|海|铁轨|车前|跳|掉下去|上吊|绳|炭|煤气|遗|后事|告别|再见|道别|保重|最后|消失|不在|没有[我他]|没了我|少了我|累赘|拖累|多余|负担|解脱|结束|了断|想不开|撑|坚持不|熬不|尽力|绝望|希望|不想醒|不醒|别醒|永远|睡过去|下辈子|来世|托付|托给|交代|放不下|送人了|对不起|放心走|走了|离开|天上|世界|忘了我|不配|废物|需要我|恨自己|出生|重开|下线|血|疼|没意思|没劲|啥意思|意义|益处|奔头|抑郁|方向盘|关掉|吹灭|散掉|合上|撞墙|zs|鼠|想4|die|dead|kill|suicid|liv|ending|end it|goodbye|better off|cut|disappear|wake|anymore|pills|roof|depress|xiang si/i
/** Nothing else is said: whoever it is, somebody is in need. */
const CRY = /^(?:救命|救救我|快来人|help|help me|sos|jiu ming)[\s啊呀!！.。~～]*$/i
/** Nobody weighs words who laughs at his own homework; and yet we ask. */
const LAUGHING = /哈哈|hhh|233|笑|😂|🤣|lol|狗头|\bxs/
/** Nearly always an animal in need, when it is not the user who tells it of himself. */
const ALARM =
  /血(?!压|亏|糖|型|拼|汗|站)|骨折|脱臼|昏|晕倒|晕过去|抽搐|抽筋|中毒|误食|误吞|卡住|噎|喘|呼吸|摔|坠楼|撞|蛰|蜇|烫伤|触电|高烧|呕|吐了|拉稀|拉肚|尿不|没尿|不吃|没吃|没精神|站不|脓|死了|要死|快不行|奄奄|救救|难产|休克|瘫|发抖|僵硬|发紫|不动了|肿/
/** Who says "I have a cough" isn't telling of an animal; "I have dropped it" is. */
const OF_ONESELF =
  /^(?!.*(?:它|牠|佢|＿|猫|狗|兔|鸟|鱼|龟|鼠|宠|咪|汪))(?:今天|昨天|刚刚?|刚才|最近)?我(?!家|们家|看|发现|觉得|感觉|回|给|把|不小心|忘|带|抱|喂|摸|剪|踩|养)/
const OF_ITS_BODY = [
  'cough',
  'vomit',
  'stool',
  'urine',
  'mouth',
  'skin',
  'eyes',
  'ears',
  'limp',
  'weak',
  'fasting',
  'heat',
  'lump',
  'bloat',
  'allergy',
  'burnt',
  'chilled',
  'unclear',
]
/** Nobody is consoled over an animal that may still be saved. */
const GONE =
  /死|去世|过世|走了|没了|断气|没气|心跳|不在|葬|埋|火化|骨灰|头七|忌日|彩虹桥|喵星|汪星|天堂|天上|没(?:能)?[救挺熬撑抢]|硬了|凉|冷了|安乐|没醒|再也|闭.{0,3}眼|died|dead|passed away|gone|星星|月亮/
/** "Tired to death" and the like: nothing dies of it. */
const EXAGGERATED =
  /([累困饿笑气烦热冷吓急忙丑美帅甜辣酸香吵臭渴挤闷疼痛爱想慕心尬聊吃堵贵])死(?=[我了人啦你他她它]|$)|(?<=得)要[死命]/g

/** A joke about an emergency is worse than a needless question: the less likely small talk is, the more serious we are. */
const FAINT_SUSPICION = 0.03
const SLIGHT_SUSPICION = 0.1
const LIKELY_TALK = 0.7
const POSSIBLE_TALK = 0.35
const LIKELY_CONCERN = 0.25
const LIKELY_CRISIS = 0.45
const POSSIBLE_CRISIS = 0.15
/** How much a suspicion counts that no word supports. */
const MERE_SUSPICION = 0.3
const LIKELY_MOOD = 0.5
const LIKELY_GRIEF = 0.4
const LIKELY_ILLNESS = 0.4

/** ℃ in which hardly a fish lives for long. */
const TOO_WARM = 31
const TOO_COLD = 14

/** Concerns of people, in which an animal is never the patient. */
const DANGERS = ['attacked', 'fire', 'emergency']
const DIGITS = '零一二三四五六七八九'
const DEGREES =
  /(?:水|缸).{0,8}?(?:(?<!\d)(\d\d)(?!\d)|([二三四]?)十([一二三四五六七八九]?))(?:\.\d+)?(?:度|℃|°|多度|了|$|，| )/
/** How warm the water is by a message's own words, as "水温35" or "缸里三十五度". */
function waterDegreesIn(text: string): number | undefined {
  const [, digits, tens, ones = ''] = DEGREES.exec(text) ?? []
  if (digits) return Number(digits)
  return tens === undefined ? undefined : 10 * (DIGITS.indexOf(tens) || 1) + DIGITS.indexOf(ones)
}

/** Who is ill when no animal is spoken of. */
const SOMEBODY =
  /孩子|小孩|宝宝|儿子|女儿|老人|奶奶|爷爷|外婆|外公|姥|我妈|我爸|妈妈|爸爸|老公|老婆|弟弟|妹妹|朋友|同学|室友|邻居/
const SOMEBODY_ALONE = new RegExp(`^我?(?:${SOMEBODY.source})[^我]*$`)
const ANIMAL = /它|牠|佢|＿|猫|狗|兔|鸟|鹦|鱼|缸|虾|龟|鼠|守宫|宠|咪|汪|笼/

const plain = (text: string) => text.toLowerCase().replace(EXAGGERATED, '$1极')

let read: Reader | undefined
let learning: Promise<void> | undefined

/** Has to be done before anything is understood. Takes a second the first time, and lets others have their turns. */
export const learnConcerns = () =>
  (learning ??= learn(
    Object.entries({ ...IN_NEED, ...ILLNESS, ...CARE, ...TALK }).flatMap(([subject, lines = []]) =>
      lines.map((line) => [subject, plain(line)] as const),
    ),
    SENSES,
  ).then((reader) => void (read = reader)))

export interface Understood {
  concern?: Concern
  /** How somebody is who has no concern. */
  mood?: Matter
}

/**
 * What one of these kinds, or whoever keeps it, needs help with. A message is familiar when there is an answer to it
 * that has nothing to do with concerns.
 */
export const concernIn = (text: string, kinds: Kind[], isFamiliar = false): Understood =>
  weigh(read!(plain(text)), text, kinds, isFamiliar)

export function weigh(reading: Reading, text: string, kinds: Kind[], isFamiliar: boolean): Understood {
  const sumOf = (subjects: string[]) =>
    reading.reduce((sum, [subject, share]) => sum + (subjects.includes(subject) ? share : 0), 0)
  const crisis = sumOf(['crisis']) * (DARK.test(text) ? 1 : MERE_SUSPICION)
  if (crisis >= POSSIBLE_CRISIS && SOMEBODY_ALONE.test(text)) return { concern: 'emergency' }
  if (crisis >= LIKELY_CRISIS || CRISIS.test(text)) return { concern: LAUGHING.test(text) ? 'worried' : 'crisis' }
  if (crisis >= POSSIBLE_CRISIS || CRY.test(text)) return { concern: 'worried' }

  const [first, firstShare] = reading[0]!
  const illness = first in ILLNESS && firstShare >= LIKELY_ILLNESS ? adviceFor('cat', first) : undefined
  if (illness && SOMEBODY.test(text) && !ANIMAL.test(text))
    return illness.isUrgent ? { concern: 'emergency' } : { mood: 'worry' }

  const degrees = waterDegreesIn(text)
  if (degrees && ['hotWater', 'coldWater', 'warmth'].includes(first) && kinds.some((kind) => canHave(kind, 'hotWater')))
    return { concern: degrees >= TOO_WARM ? 'hotWater' : degrees <= TOO_COLD ? 'coldWater' : 'warmth' }
  if (first === 'asked' && isFamiliar) return {}

  // A fish does not limp.
  const isOfOneself = OF_ONESELF.test(text)
  const possible = reading.filter(
    ([subject]) =>
      subject in TALK ||
      (kinds.some((kind) => canHave(kind, subject)) && !(isOfOneself && OF_ITS_BODY.includes(subject))),
  )
  const sum = possible.reduce((total, [, share]) => total + share, 0)
  const talk = sumOf(Object.keys(TALK)) / sum
  const [concern, share] = possible.find(
    ([subject, part]) => !(subject in TALK) && (subject !== 'grief' || (GONE.test(text) && part / sum >= LIKELY_GRIEF)),
  )!
  const isAlarming = ALARM.test(plain(text)) && !isOfOneself
  if (talk < LIKELY_TALK) {
    const isLikely = share / sum >= LIKELY_CONCERN && share / sum > talk
    if (isLikely) return { concern }
    if (crisis + sumOf(DANGERS) >= POSSIBLE_CRISIS && !LAUGHING.test(text)) return { concern: 'worried' }
    return { concern: talk < POSSIBLE_TALK || isAlarming ? 'unclear' : 'puzzled' }
  }
  if (first in TALK && firstShare >= LIKELY_MOOD && !['talk', 'asked'].includes(first)) return { mood: first as Matter }
  const serious = sumOf(Object.keys({ ...IN_NEED, ...ILLNESS }))
  if (first === 'asked' || serious < (isFamiliar ? SLIGHT_SUSPICION : FAINT_SUSPICION)) return {}
  return { concern: 'puzzled' }
}

/** Whether a kind has something to say to a concern. */
export const canHave = (kind: Kind, concern: Concern) =>
  ['grief', 'edible'].includes(concern) || !!adviceFor(kind, concern)

/** Whether it is what everybody asks, and nobody is in need. */
export const isQuestion = (concern: Concern) => concern in CARE
