/* Patterns for single words that are important in any message. */

/**
 * Matches messages about a tingling feeling in the water of a tank or about damaged devices there. This means danger to
 * life by electric shock.
 */
export const ELECTRIFIED_WATER_PATTERN =
  /(?:水(?!煮)|缸|泵|加热[棒管]|过滤|插[座头排]).{0,12}(?:麻(?![辣烦将花])|刺刺|针扎|漏电|被电|电到|电了一?下)|(?:麻(?![辣烦将花])|漏电).{0,10}(?:[水缸泵]|加热)|加热[棒管].{0,4}[裂破]/

/** Matches messages of users who feel guilty about the death of a pet. */
export const GUILT_PATTERN = /怪我|怪自己|[被是]我害|我的错|对不起它|要是.{0,12}(?:早|没|就)|没关好?[窗门]/

/** Matches words about death. Every message about the death of a pet contains at least one of them. */
export const DEATH_PATTERN =
  /死|去世|过世|走了|(?<![烧吃喝用卖抢磨掉剪])没了|断气|没气|心跳|不在|葬|埋|火化|骨灰|头七|忌日|彩虹桥|喵星|汪星|天堂|天上|没(?:能)?[救挺熬撑抢]|硬了|身.{0,3}凉|凉了|冷了|安乐|没醒|再也|闭.{0,3}眼|died|dead|passed away|gone|星星|月亮/
/** Matches "to death" in exaggerations such as "tired to death". */
const EXAGGERATION_PATTERN =
  /(?<=[累困饿笑气烦热冷吓急忙丑美帅甜辣酸香吵臭渴挤闷疼痛爱慕心尬聊吃堵贵])死(?=[我了人啦你他她它]|$)|(?<=想)死(?=[你他她它])|(?<=得)要[死命]/g
export const normalizeText = (text: string) => text.toLowerCase().replace(EXAGGERATION_PATTERN, '极')

const PERSON_PATTERN =
  /孩子|小孩|宝宝|婴儿|儿子|女儿|闺女|孙子|孙女|侄|外甥|(?<!女)娃(?!娃)|老人|老伴|奶奶|爷爷|外婆|外公|姥|婆婆|公公|我妈|我爸|妈妈|爸爸|阿妈|阿爸|我爹|我娘|老公|老婆|丈夫|妻子|爱人|媳妇|弟弟|妹妹|我[哥姐弟妹]|姑[姑父妈]|舅舅|叔叔|阿姨|朋友|同学|同事|工友|室友|邻居|对象|男友|女友|月子|全家|一家人/
/**
 * Whether a message is about another person and doesn't mention a companion. Names of companions were replaced by ＿.
 */
export const isAboutOtherPerson = (text: string) => PERSON_PATTERN.test(text) && !/[它＿]/.test(text)
/** Whether a message mentions a person: the user or somebody else. */
export const mentionsPerson = (text: string) =>
  PERSON_PATTERN.test(text) || /[我他她人]|\b(?:i|my|me|he|she|someone|mom|dad)\b/.test(text)

const DIGITS = '零一二三四五六七八九'
const WATER_TEMPERATURE_PATTERN =
  /(?:水|缸).{0,8}?(?:(?<!\d)(\d\d)(?!\d)|([二三四]?)十([一二三四五六七八九]?))(?:\.\d+)?(?:度|℃|°|多度|了|$|，| )/
/** Finds the water temperature in a message, such as "水温35" or "缸里三十五度". */
export function findWaterTemperature(text: string): number | undefined {
  const [, digits, tens, ones = ''] = WATER_TEMPERATURE_PATTERN.exec(text) ?? []
  if (digits) return Number(digits)
  return tens === undefined ? undefined : 10 * (DIGITS.indexOf(tens) || 1) + DIGITS.indexOf(ones)
}
