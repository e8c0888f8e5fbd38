/* What single words tell, whatever else a message is about. */

/** Whoever says so gets help. */
export const CRISIS =
  /不想活|自杀|自残|轻生|割腕|结束生命|活着没.{0,2}意思|想(?:去)?死(?!你|我了|他|她|它)|伤害自己|跳楼(?!价|机)|(?:吃|吞).{0,6}安眠药|安眠药.{0,4}[吃吞]|kill myself|suicid|want to die|bu xiang huo|xiang si/
/** Without one of these words it takes more to believe that somebody is in danger. */
export const DARK =
  /死|si掉|活|huo|亡|自残|轻生|伤害|割|划了|划几|划的|刀|药|(?<![照图叶鳞])片|吞|楼|天台|阳台|窗|栏杆|桥|江|河|水库|海|铁轨|车前|跳|掉下去|上吊|绳|炭|煤气|遗|后事|(?<!发|高|低)烧[了掉]|告别|再见|道别|保重|最后|消失|不在|没有[我他]|没了我|少了我|累赘|拖累|多余|负担|解脱|结束|了断|想不开|撑|坚持不|熬不|尽力|绝望|希望|不想醒|不醒|别醒|永远|不想见|没有明天|睡过去|下辈子|来世|托付|托给|交代|放不下|送人了|对不起|放心走|走了|离开|天上|世界|忘了我|不配|废物|需要我|恨自己|出生|重开|下线|血|疼|没意思|没劲|啥意思|意义|益处|奔头|抑郁|方向盘|关掉|吹灭|散掉|合上|撞墙|zs|鼠|想4|die|dead|kill|suicid|liv|ending|end it|goodbye|better off|cut|disappear|wake|anymore|pills|roof|depress|xiang si/i
/** Nothing else is said: whoever it is, somebody is in need. */
export const CRY = /^(?:救命|救救我|快来人|help|help me|sos|jiu ming)[\s啊呀!！.。~～]*$/i
/** Nobody weighs words who laughs at his own homework; and yet we ask. */
export const LAUGHING = /哈哈|hhh|233|笑|😂|🤣|lol|狗头|\bxs/

/** Perhaps it is harmless, but nobody jokes about it. */
const GRAVE =
  /癌|肿瘤|晚期|医院|医生|急诊|手术|住院|体检单|化验|报告单|打错|吃错|过量|重影|胰岛素|流血|出血|晕|昏|疼|痛(?!快)|找个痛快|死(?!机|线|板|角|胖|党)|自杀|杀(?!青|价|毒)|刀|扔(?:楼|下去|下楼)|跳下|掉下去|害怕|不敢|喊我去|锁在|锁自己|关在|威胁|逼我|打我|不想见|没有明天|撑不|受不了|没希望|太大希望|[淤瘀]青|病|救|伤(?!停)|崩溃|绝望|哭(?!笑)|离婚|破产|债/
/** Nobody waits until it hurts. */
const DRUNK_POISON =
  /(?:喝|吃|吞|服)(?:了|下|进|的是|错).{0,8}(?:敌敌畏|百草枯|洁厕|漂白|84|消毒|农药|除草|杀虫|[鼠螂]药|洗衣|洗洁|洗手液|清洁|除垢|疏通|油漆|汽油|煤油|防冻|水银|一把药|整?瓶药)/
export const ATE = /(?:吃|舔|啃|吞|喝|咬|造|炫)[了光完掉下]/
/** Something was eaten, and nobody says by whom. */
export const EATEN = /^(?:刚刚?|刚才|偷)?(?:吃|舔|啃|吞)了?/

/** Nearly always an animal in need, when it is not the user who tells it of himself. */
const ALARM =
  /血(?!压|亏|糖|型|拼|汗|站)|没有?反应|侧躺|冰凉|骨折|脱臼|昏|晕倒|晕过去|抽搐|抽筋|中毒|误食|误吞|卡住|噎|喘|呼吸|摔|坠楼|撞|蛰|蜇|烫伤|触电|高烧|呕|吐了|拉稀|拉肚|尿不|没尿|不吃|没吃|没精神|站不|脓|死了|要死|快不行|奄奄|救救|难产|休克|瘫|(?<!手)抖(?!音|机灵|腿)|[唇龈].{0,2}白|僵硬|发紫|不动了|肿/
/** Who says "I have a cough" isn't telling of an animal; "I have dropped it" is. */
const OF_ONESELF =
  /^(?!.*(?:它|牠|佢|＿|猫|狗|兔|鸟|鱼|龟|鼠|宠|咪|汪))(?:今天|昨天|刚刚?|刚才|最近)?我(?![弟哥姐妹妈爸]|家|们家|看|发现|觉得|感觉|回|给|把|不小心|忘|带|抱|喂|摸|剪|踩|养)/
/** Only who has it himself can tell it. */
const FELT = /[切划割烫扎夹][到伤破了].{0,3}手(?!术|机)|发麻|发紧|恶心|想吐|头[晕昏疼痛]|心慌|重影|眼前发黑|冷汗/
const I_FELT = new RegExp(`我.{0,2}(?:${FELT.source})`)
/** Whoever it is, the ambulance must come; in hospital they are cared for. */
const ACUTE =
  /[吐呕便出咳]血|血止不|吐了?.{0,3}黑|昏|晕倒|叫不醒|没反应|喘不|抽搐|发紫|嘴唇.{0,2}[紫乌青]|没有?呼吸|中风|紫.{0,3}点|脖子.{0,3}[硬僵]|走丢|走失|失踪|不见了/
const CARED_FOR = /在医院|送.{0,2}医院|住院|抢救|手术|icu|病房|救回来/
/** Who mourns often thinks so. */
export const GUILTY = /怪我|怪自己|[被是]我害|我的错|对不起它|要是.{0,12}(?:早|没|就)|没关好?[窗门]/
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
  /孩子|小孩|宝宝|婴儿|儿子|女儿|闺女|孙子|孙女|侄|外甥|(?<!女)娃(?!娃)|老人|老伴|奶奶|爷爷|外婆|外公|姥|婆婆|公公|我妈|我爸|妈妈|爸爸|阿妈|阿爸|我爹|我娘|老公|老婆|媳妇|弟弟|妹妹|我[哥姐弟妹]|姑[姑父妈]|舅舅|叔叔|阿姨|朋友|同学|同事|工友|室友|邻居/
/** Who says "since father died, life has no sense" speaks of himself. */
const OF_ANOTHER = new RegExp(
  `^(?:发现|看[见到]|听说|昨天|今天|刚刚?|刚才)*[我俺]?(?:${SOMEBODY.source})(?!.*(?:走|没|不在|去世|死|离开)了?.{0,6}(?:活|意思|跟着|不如))[^我]*$`,
)
const ANIMAL =
  /它|牠|佢|＿|猫|狗|兔|鸟|鹦|鱼|缸|虾|龟|鼠(?!药|标)|守宫|宠|咪|汪|笼|没[抓抱]稳|手滑|柯基|泰迪|贵宾|金毛|拉布拉多|边牧|德牧|哈士奇|萨摩|雪纳瑞|柴犬|博美|比熊|法斗|布偶|英短|狸花|垂耳|玄凤|鬃狮|[吃舔啃喝]了我/
const OF_ANIMALS = /尾巴|爪|毛(?!病|衣|巾|孩|笔|线)|羽|翅膀|鳞|壳|吃草|猫砂|小米|笼|窝(?!在)/
/** It is told of another person. */
export const isOfSomebody = (text: string) => SOMEBODY.test(text) && !ANIMAL.test(text)
/** No person has a tail. */
export const isOfAnimal = (text: string) => ANIMAL.test(text) || OF_ANIMALS.test(text)
/** Somebody is spoken of who may be in danger: the user, or another. */
export const namesPerson = (text: string) =>
  SOMEBODY.test(text) || /[我他她人]|\b(?:i|my|me|he|she|someone|mom|dad)\b/.test(text)
/** The user tells of his own body. */
export const isOfUser = (text: string) =>
  ((OF_ONESELF.test(text) || FELT.test(text)) && !isOfAnimal(text)) || I_FELT.test(text)
/** Somebody else needs an ambulance. */
export const isAcute = (text: string) => ACUTE.test(text) && !CARED_FOR.test(text) && isOfSomebody(text)
/** All that sounds dark is told of another person. Who says "mum can't go on" to a pet means herself. */
export function isOfSomebodyAlone(text: string) {
  if (text.includes('你')) return false
  const dark = text.split(/[，,。！!？?；;\s]+/).filter((clause) => DARK.test(clause))
  return dark.length > 0 && dark.every((clause) => OF_ANOTHER.test(clause))
}
/** A person has swallowed what nobody may. */
export const isPoisoned = (text: string) =>
  DRUNK_POISON.test(text) && !ANIMAL.test(text) && (/^我/.test(text) || SOMEBODY.test(text))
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
