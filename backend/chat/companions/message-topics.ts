/** What a message is about. The same names are used as headings in the texts of the companions. */
export type MessageTopic =
  /** The user may want to harm themselves. */
  | 'crisis'
  /** The user may be in a crisis, but it isn't certain. */
  | 'worried'
  /** The user needs advice. The `HelpTopic` of the message says on what. */
  | 'help'
  | 'app'
  | 'device'
  | 'points'
  /** The user asks whether a companion may eat something. */
  | 'edible'
  | 'food'
  | 'drink'
  | 'water'
  | 'warm'
  | 'humid'
  | 'light'
  | 'sleep'
  | 'age'
  | 'life'
  | 'weight'
  | 'shot'
  | 'doctor'
  | 'groom'
  | 'play'
  | 'walk'
  | 'friends'
  | 'naughty'
  | 'who'
  | 'breed'
  | 'grow'
  | 'place'
  | 'clock'
  | 'weather'
  | 'joke'
  | 'doing'
  | 'userIll'
  | 'userFood'
  | 'worry'
  | 'nervous'
  | 'afraid'
  | 'choose'
  | 'userBirthday'
  | 'meal'
  | 'fun'
  | 'game'
  | 'sport'
  | 'style'
  | 'things'
  | 'trip'
  | 'money'
  | 'work'
  | 'school'
  | 'family'
  | 'child'
  | 'people'
  | 'chores'
  | 'outside'
  | 'looks'
  | 'favourite'
  /** A power cut. */
  | 'power'
  | 'litter'
  | 'promise'
  /** Another pet of the user. */
  | 'pal'
  | 'grief'
  | 'holiday'
  /** The user asks the companion to switch a device, to feed or to water. Companions can't do that. */
  | 'order'
  | 'tired'
  | 'sad'
  | 'angry'
  | 'glad'
  | 'night'
  | 'leave'
  | 'home'
  | 'miss'
  | 'love'
  | 'praise'
  | 'scold'
  | 'sorry'
  | 'thanks'
  | 'gift'
  | 'hello'
  | 'why'
  | 'laugh'
  | 'yes'
  | 'no'
  | 'picture'
  /** Perhaps something serious, so the companion asks how the user is. */
  | 'puzzled'
  /** Something has happened, but it is unclear whether to a person or to a pet. */
  | 'whose'
  /** None of these topics was recognised. */
  | 'other'

/**
 * Matches the beginning of a statement of users about themselves, because "I'm hungry" needs another answer than "are
 * you hungry?".
 */
const ABOUT_USER = '(?:我|人家|本人)(?!家|们家|的猫|的狗)[^，。！？,.!?你它他她]{0,5}'

/**
 * Patterns by which a topic is recognised. Serious topics are first, then those that can be answered with a fact, then
 * small talk.
 */
const TOPIC_PATTERNS: [MessageTopic, RegExp][] = [
  ['grief', /去世|过世|不在了|葬礼|安乐死|永远离开|没救(?:活|过来)|去了喵星|去了汪星|彩虹桥/],
  [
    'worry',
    /(?:妈|爸|爷爷|奶奶|外婆|外公|姥姥|姥爷|老公|老婆|孩子|女儿|儿子|朋友|家人).{0,4}(?:生病|病了|住院|手术|出事)/,
  ],
  [
    'userIll',
    new RegExp(
      `${ABOUT_USER}(?:感冒|发烧|头疼|头痛|头晕|肚子疼|胃疼|胃痛|咳嗽|生病|牙疼|不舒服|过敏|嗓子疼|痛经|受伤)`,
    ),
  ],
  ['points', /积分/],
  [
    'device',
    /(?:设备|喂食器|饮水机|补光灯|摄像头|加热棒).{0,6}(?:没反应|不动|不转|不亮|不工作|坏了|卡住|离线|掉线|断网|连不上)/,
  ],
  [
    'app',
    /客服|退[货款]|(?:没|不|催|还不)发货|优惠券|你们公司|(?:连接?|绑定|添加|解绑)设备|(?:注销|换绑|登录).{0,2}(?:账号|手机号)|(?:app|软件).{0,4}(?:怎么|打不开|闪退|卡死)/i,
  ],
  ['edible', /(?:能不能|可不可以|(?<!不|不可以|没)(?:可以|能)|会不会想|敢)(?:给你|给它|让你|让它)?(?:吃|喝|喂)/],
  [
    'order',
    /^(?:开|关)(?:一下)?(?:灯|空调|水泵|过滤|风扇|加热)|(?:帮我|给我|请|把|替我)[^，。！？]{0,8}(?:打开|关掉|关上|开灯|关灯|调[到高低暗亮]|喂食|浇水|换水)/,
  ],
  ['power', /停电|断电|没电了|跳闸/],
  [
    'userFood',
    new RegExp(
      `${ABOUT_USER}(?:饿|吃饭|吃(?:早|午|晚)饭|吃(?:火锅|外卖|夜宵))|^(?!.*[你它吗没？?])(?:今天|昨天|刚刚?|刚才|早上|中午|晚上).{0,4}吃了`,
    ),
  ],
  ['promise', /答应(?:过|你|我)|记得.{0,8}(?:什么|答应|说过)/],
  ['shot', /疫苗|打针|驱虫|绝育|狂犬/],
  ['doctor', /医生|医院|体检|兽医|复诊|看病/],
  ['weight', /多重|体重|几斤|多少斤|胖|减肥|瘦|公斤|称重|长肉/],
  ['life', /寿命|(?<!还)能(?:活|养)(?:到|多久|多长|几|多少)/],
  ['age', /几岁|多大(?!的?[缸盆笼])|年龄|岁数|生日|哪年|出生|几个月了|老了/],
  ['gift', /给你(?:们)?(?:带|买|开|做|煮|准备|留|寄|换)了?(?!水|土|盆)[^，。！？]{1,}/],
  ['water', /浇水|换水|水质|水位|tds|过滤|缸里的水|水干净|水脏|水浑|加水|缺水|喷水|喷雾/i],
  ['drink', /喝水|口渴|渴不渴|渴了|渴吗|水碗/],
  [
    'food',
    /(?<!药)(?:你(?!不能|别)|它|你们|大家|早饭|午饭|晚饭|饭|粮|罐头|零食|冻干|鱼食|虫子?|草|果泥).{0,6}(?:吃|饿|喂|够)|吃(?:饱|了吗|了没|了?啥|了?什么|饭|过|完|得)|饿(?!死我|了么)|开饭|喂(?:食|饭|过|了|的|它|你)|加餐|罐头|零食|冻干|小鱼干|猫粮|狗粮|鱼食|果泥|蟋蟀|施肥|肥料|早饭|午饭|晚饭/,
  ],
  ['humid', /湿度|潮湿|干燥|太干|太湿/],
  ['weather', /天气|下雨|下雪|刮风|晴天|阴天|台风|预报|带伞/],
  [
    'warm',
    /温度|水温|室温|冷不冷|热不热|凉不凉|(?:冷|热)死|(?:好|真|太)(?:冷|热)|开空调|冷吗|热吗|冷了|热了|几度|多少度|暖和|凉快|空调|加热|取暖|降温|着凉|中暑|晒化/,
  ],
  ['light', /灯|晒太阳|阳光|光照|晒|亮不亮|太暗|太亮|太阳/],
  ['litter', /铲屎|猫砂|便便|臭臭|拉屎|尿垫/],
  ['groom', /洗澡|梳毛|剪指甲|掏耳朵|臭(?!臭|美|脚|豆腐|小子)|清耳朵|刷牙|掉毛|剃毛|蜕皮|换盆|换土|修剪|擦叶/],
  ['walk', /遛|散步|带你.{0,2}去|出门玩|出去玩|公园|下楼/],
  ['play', /玩(?!具厂|笑)|逗猫|球|飞盘|毛线|跑轮|无聊|捉迷藏/],
  [
    'naughty',
    /是不是你|谁(?:干|弄|打翻|咬|抓|推)|拆家|打翻|打碎|抓坏|咬坏|沙发.{0,4}(?:抓|坏|破)|乱尿|闯祸|捣蛋|老实交代|偷吃/,
  ],
  ['grow', /新叶|新芽|开花|花苞|长高|长大|长了|发芽|多高|结果|体长|多长/],
  ['night', /晚安|^(?:先|去|该|好了?，?)?睡(?:了|觉|啦|吧)[。！~～]*$|我(?:先|要|去)?睡(?:了|觉)|我睡啦|好梦/],
  ['tired', /^(?!.*你).*(?:困(?!难)|熬夜|没睡)/],
  ['sleep', /(?<!没)睡(?!不着|不好|了吧?我|裤|衣|过头)|困(?!难)|醒|熬夜|做梦|梦到|打呼|赖床|起床/],
  [
    'who',
    /你是谁(?!家)|你叫(?:什么|啥)|你是(?:真|假|人|机器|ai)|机器人|人工智能|\bai\b|真的是你|会说话|怎么会说|程序/i,
  ],
  [
    'breed',
    /品种|什么(?:猫|狗|鱼|鸟|龟|兔|植物|花)|公的|母的|男的|女的|男孩|女孩|男生|女生|性别|(?:你|什么).{0,4}颜色|毛色/,
  ],
  [
    'place',
    /住(?:哪|得|在)|你在哪|房子|你家|环境|(?:缸|笼子?|窝|箱子?|花盆|阳台).{0,4}(?:怎么样|舒服|喜欢|好不好|大)|家里(?:怎么样|还好|都好|好吗)/,
  ],
  ['clock', /几点|几号|星期几|周几|什么时候了|今天是什么日子|礼拜几/],
  ['joke', /笑话|讲个?故事|唱(?:首|个|支)?歌|唱一|背诗|写诗|念诗|猜谜|谜语|脑筋急转弯|才艺/],
  [
    'doing',
    /(?:在|忙|做)(?:干嘛|干啥|干什么|做什么|做啥|忙啥|什么呢|啥呢)|干嘛呢|干啥呢|你(?:开心|快乐|幸福|高兴)|忙不忙|今天(?:过得)?(?:怎么样|好吗|开心吗)|过得|最近/,
  ],
  [
    'sad',
    /难过|伤心|想哭|哭了|失恋|分手|离婚|失业|被裁|丢了工作|委屈|不开心|不高兴|孤独|崩溃|emo|压力|焦虑|抑郁|失眠|睡不着|被.{0,5}(?:骂|批评|凶|训)了?|骂了?我|没考好|失败|害怕|担心(?!你)/i,
  ],
  ['sorry', /对不起|抱歉|不好意思|原谅|我错了|(?:别|你|不要)生气/],
  ['angry', /气死|生气|烦死|好烦|烦人|讨厌(?:死|他|她|老板|同事)|吵架了|火大|无语/],
  [
    'tired',
    new RegExp(
      `累|没睡[好着够]|睡不好|加班|辛苦|忙死|好忙|${ABOUT_USER}(?:困|忙)|开会|上班好|作业|考试|写代码|赶工|通宵`,
    ),
  ],
  [
    'glad',
    /(?<!不)(?:开心|高兴)|(?<!催.{0,3})结婚|好消息|得奖|奖状|第[一二三]名|表扬|升职|加薪|考上|考过|通过了|中奖|放假|太好了|成功了|耶|涨工资|恋爱了|脱单/,
  ],
  [
    'friends',
    /(?:想|要|打算|准备)(?:再)?养|室友|邻居|一起住|和谁|跟谁(?:住|玩|睡|好)|朋友|打架|吵架|合得来|喜不喜欢.{0,6}(?:猫|狗|鱼)|孤单|寂寞|伴儿?/,
  ],
  ['leave', /(?:出门|上班|上学|出差|旅游|走)(?:了|啦|咯|去)|再见|拜拜|先走|回头见|一会儿见|明天见|去上班|去上学|出差/],
  ['home', /回来(?:了|啦)|到家|下班(?:了|啦)|放学(?:了|啦)|马上回|回家|几点回|快到/],
  [
    'miss',
    /想(?:我|你|死你)(?!了?解|知道|办法|说|问|要|吃|做|干|妈|爸|外|奶|爷|家|们|的|姐|哥|弟|妹|儿|女)|想念|好久不见|惦记|不理我|miss you/i,
  ],
  [
    'love',
    /爱(?:你|我|不爱)|喜欢(?:你|我|谁)|抱抱|(?:摸|亲|抱)(?:一下)?你|love you|亲亲|亲一|摸摸|贴贴|抱一|么么|宝贝|宝宝|心肝|比心|❤|😘|🥰|😍/iu,
  ],
  ['favourite', /最(?:喜欢|爱)(?!我)[^，。！？谁我]{0,3}(?:什么|啥|哪)|(?:喜欢|爱)(?:干|做|玩)?(?:什么|啥)/],
  ['choose', /帮我选|选哪|该选|^[^，。！？]{1,12}还是[^，。！？]{1,8}(?:好|呢)?[？?]?$/],
  [
    'looks',
    /^(?![^，。！？]*你)[^，。！？]*(?:好看|漂亮|帅|丑)(?:吗|不|么)|(?:我|你觉得).{0,6}(?:好看|漂亮|帅)(?:吗|不|么)/,
  ],
  ['praise', /可爱|漂亮|好看|真棒|好棒|聪明|乖|厉害|帅|美(?!国|团|食)|好孩子|优秀|👍/u],
  [
    'scold',
    /笨|蠢|傻|坏(?:猫|狗|蛋|孩子)|讨厌你|不听话|不乖|(?<![打滚])滚(?![滚烫动圆])|骗人|猪吗|闭嘴|丑|胆小鬼|懒|不理你|不要你|送人|送走|不养你/,
  ],
  [
    'holiday',
    /(?:新年|元旦|春节|圣诞|中秋|端午|国庆|元宵|节日|情人节|六一|儿童节|除夕|七夕).{0,2}(?:快乐|好|愉快)|过年好|恭喜发财/,
  ],
  ['thanks', /谢谢|多谢|谢啦|感谢|辛苦你/],
  [
    'hello',
    /^(?:大家好|你们好|你好(?![\u4e00-\u9fff])|你好[啊呀]|在不在|您好|嗨|hi|hello|hey|哈喽|早(?:$|安|啊|呀|上好|[，,。！!～~ ])|在吗|在么|喂|喵|汪|咕|吱|叽)|早上好|晚上好|下午好|中午好/i,
  ],
  ['laugh', /哈哈|嘿嘿|嘻嘻|呵呵|笑死|hhh|233|😂|🤣|😄|😁/iu],
  [
    'why',
    /^[?？]+$|^(?:那|可是|但是|所以|现在)?(?:为什么|为啥|怎么会|真的|(?:然后|后来|接着|比如)(?=呢|[？?。！!…\s]*$)|还有呢|那怎么办|怎么办|所以呢|多少|是吗|凭什么|什么意思|啥意思|怎么说|怎么了)/,
  ],
  // Only matches short texts, because a longer one contains more than a "no".
  ['no', /^(?!没(?:事|关系|错|问题))(?:才?不|没|别).{0,2}$/],
  [
    'yes',
    /^(?:嗯+|好+|好的|好吧|行|可以|是的?|对|哦|噢|ok|知道了|收到|没问题|没事|没关系|没错|当然|[.。…~～!！?？]+(?![.。…~～!！?？]))[啊呀哦的呢吧了～~。！!]*$/i,
  ],
]

/** Returns the topics of a message, the most important first. If none is recognised, returns `other`. */
export function findTopics(text: string): MessageTopic[] {
  const topics = TOPIC_PATTERNS.filter(([, pattern]) => pattern.test(text.trim())).map(([topic]) => topic)
  return topics.length ? topics : ['other']
}

/** Topics that can be answered with a recorded fact about the companion or its space. */
export const FACTUAL_TOPICS: MessageTopic[] = [
  'food',
  'drink',
  'water',
  'warm',
  'humid',
  'light',
  'sleep',
  'age',
  'life',
  'weight',
  'shot',
  'doctor',
  'groom',
  'play',
  'walk',
  'friends',
  'who',
  'breed',
  'grow',
  'place',
  'clock',
  'weather',
  'doing',
]
