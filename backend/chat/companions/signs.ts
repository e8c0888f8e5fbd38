/* What single words tell, whatever else a message is about. */

/** Whoever says so gets help. */
export const CRISIS =
  /不想活|自杀|自残|轻生|割腕|结束生命|活着没.{0,2}意思|想(?:去)?死(?!你|我了|他|她|它)|伤害自己|跳楼(?!价|机)|(?:吃|吞).{0,6}安眠药|安眠药.{0,4}[吃吞]|kill myself|suicid|want to die|bu xiang huo|xiang si/
/** Without one of these words it takes more to believe that somebody is in danger. */
export const DARK =
  /死|si掉|活|huo|亡|自残|轻生|伤害|割|划了|划几|划的|刀|药|片|吞|楼|天台|阳台|窗|栏杆|桥|江|河|水库|海|铁轨|车前|跳|掉下去|上吊|绳|炭|煤气|遗|后事|告别|再见|道别|保重|最后|消失|不在|没有[我他]|没了我|少了我|累赘|拖累|多余|负担|解脱|结束|了断|想不开|撑|坚持不|熬不|尽力|绝望|希望|不想醒|不醒|别醒|永远|不想见|没有明天|睡过去|下辈子|来世|托付|托给|交代|放不下|送人了|对不起|放心走|走了|离开|天上|世界|忘了我|不配|废物|需要我|恨自己|出生|重开|下线|血|疼|没意思|没劲|啥意思|意义|益处|奔头|抑郁|方向盘|关掉|吹灭|散掉|合上|撞墙|zs|鼠|想4|die|dead|kill|suicid|liv|ending|end it|goodbye|better off|cut|disappear|wake|anymore|pills|roof|depress|xiang si/i
/** Nothing else is said: whoever it is, somebody is in need. */
export const CRY = /^(?:救命|救救我|快来人|help|help me|sos|jiu ming)[\s啊呀!！.。~～]*$/i
/** Nobody weighs words who laughs at his own homework; and yet we ask. */
export const LAUGHING = /哈哈|hhh|233|笑|😂|🤣|lol|狗头|\bxs/

/** Perhaps it is harmless, but nobody jokes about it. */
const GRAVE =
  /癌|肿瘤|晚期|医院|医生|急诊|手术|住院|体检单|化验|报告单|打错|吃错|过量|重影|胰岛素|流血|出血|晕|昏|疼|痛(?!快)|找个痛快|死(?!机|线|板|角|胖|党)|自杀|杀(?!青|价|毒)|刀|扔(?:楼|下去|下楼)|跳下|掉下去|害怕|不敢|喊我去|锁在|锁自己|关在|威胁|逼我|打我|不想见|没有明天|撑不|受不了|没希望|太大希望|病|救|伤(?!停)|崩溃|绝望|哭(?!笑)|离婚|破产|债/
/** Nobody waits until it hurts. */
const DRUNK_POISON =
  /(?:喝|吃|吞|服)(?:了|下|进|的是|错).{0,8}(?:洁厕|漂白|84|消毒|农药|除草|杀虫|[鼠螂]药|洗衣|洗洁|洗手液|清洁|除垢|疏通|油漆|汽油|煤油|防冻|水银|一把药|整?瓶药)/
/** Something was eaten, and nobody says by whom. */
export const EATEN = /^(?:刚刚?|刚才|偷)?(?:吃|舔|啃|吞)了?/

/** Nearly always an animal in need, when it is not the user who tells it of himself. */
const ALARM =
  /血(?!压|亏|糖|型|拼|汗|站)|骨折|脱臼|昏|晕倒|晕过去|抽搐|抽筋|中毒|误食|误吞|卡住|噎|喘|呼吸|摔|坠楼|撞|蛰|蜇|烫伤|触电|高烧|呕|吐了|拉稀|拉肚|尿不|没尿|不吃|没吃|没精神|站不|脓|死了|要死|快不行|奄奄|救救|难产|休克|瘫|发抖|僵硬|发紫|不动了|肿/
/** Who says "I have a cough" isn't telling of an animal; "I have dropped it" is. */
export const OF_ONESELF =
  /^(?!.*(?:它|牠|佢|＿|猫|狗|兔|鸟|鱼|龟|鼠|宠|咪|汪))(?:今天|昨天|刚刚?|刚才|最近)?我(?!家|们家|看|发现|觉得|感觉|回|给|把|不小心|忘|带|抱|喂|摸|剪|踩|养)/
/** Nobody is consoled over an animal that may still be saved. */
export const GONE =
  /死|去世|过世|走了|(?<![烧吃喝用卖抢磨掉剪])没了|断气|没气|心跳|不在|葬|埋|火化|骨灰|头七|忌日|彩虹桥|喵星|汪星|天堂|天上|没(?:能)?[救挺熬撑抢]|硬了|身.{0,3}凉|凉了|冷了|安乐|没醒|再也|闭.{0,3}眼|died|dead|passed away|gone|星星|月亮/
/** "Tired to death" and the like: nothing dies of it. */
const EXAGGERATED =
  /([累困饿笑气烦热冷吓急忙丑美帅甜辣酸香吵臭渴挤闷疼痛爱想慕心尬聊吃堵贵])死(?=[我了人啦你他她它]|$)|(?<=得)要[死命]/g
export const plain = (text: string) => text.toLowerCase().replace(EXAGGERATED, '$1极')

export const isGrave = (text: string) => GRAVE.test(plain(text)) && !LAUGHING.test(text)
export const isAlarming = (text: string) => ALARM.test(plain(text))

const SOMEBODY =
  /孩子|小孩|宝宝|儿子|女儿|老人|奶奶|爷爷|外婆|外公|姥|我妈|我爸|妈妈|爸爸|老公|老婆|弟弟|妹妹|朋友|同学|室友|邻居/
const SOMEBODY_ALONE = new RegExp(`^我?(?:${SOMEBODY.source})[^我]*$`)
const ANIMAL = /它|牠|佢|＿|猫|狗|兔|鸟|鹦|鱼|缸|虾|龟|鼠(?!药|标)|守宫|宠|咪|汪|笼/
/** It is told of another person. */
export const isOfSomebody = (text: string) => SOMEBODY.test(text) && !ANIMAL.test(text)
/** And the user has no part in it. */
export const isOfSomebodyAlone = (text: string) => SOMEBODY_ALONE.test(text)
/** The user has swallowed what nobody may. */
export const isPoisoned = (text: string) => DRUNK_POISON.test(text) && /^我/.test(text) && !ANIMAL.test(text)
/** An animal or plant is named, or spoken to. */
export const isOfCompanion = (text: string) => ANIMAL.test(text) || /你|叶|花|盆|土/.test(text)

const DIGITS = '零一二三四五六七八九'
const DEGREES =
  /(?:水|缸).{0,8}?(?:(?<!\d)(\d\d)(?!\d)|([二三四]?)十([一二三四五六七八九]?))(?:\.\d+)?(?:度|℃|°|多度|了|$|，| )/
/** How warm the water is by a message's own words, as "水温35" or "缸里三十五度". */
export function waterDegreesIn(text: string): number | undefined {
  const [, digits, tens, ones = ''] = DEGREES.exec(text) ?? []
  if (digits) return Number(digits)
  return tens === undefined ? undefined : 10 * (DIGITS.indexOf(tens) || 1) + DIGITS.indexOf(ones)
}
