import type { BreedKnowledge, KnowledgeSection } from '../../app/data/pets/breed'

type Answers = Record<string, string | number | string[]>

const photo = (name: string) => `/static/sample/photo/${name}.jpg`

// Documents call most fields "属性"; the app knows their names.
const fieldsOf = (answers: Answers) =>
  Object.entries(answers).map(([field, value], index) => {
    const label = /photos|Images/.test(field) ? '照片' : '属性'
    return { field, label, value, sort: index + 1 }
  })

/** The three forms in which a document has its sections. */
export const group = (sectionTitle: string, answers: Answers): KnowledgeSection => ({
  sectionTitle,
  fields: fieldsOf(answers),
})
const nested = (title: string, answers: Answers): KnowledgeSection => ({ title, sections: fieldsOf(answers) })
const leaf = (answers: Answers): KnowledgeSection => ({ ...fieldsOf(answers)[0], sort: undefined })

export interface Draft extends BreedKnowledge {
  /** What stands in the head of the page. */
  facts: Record<string, string>
  scores: Record<string, number>
  chapters: Record<string, KnowledgeSection[] | string>
}

/** What is written about single breeds, by their ids. */
export const BREED_TEXTS: Record<number, Draft> = {
  101: {
    englishName: 'Angelfish',
    scientificName: 'Pterophyllum scalare',
    summary: '身形扁高、游姿优雅的南美慈鲷，成对以后会一起守卵带苗。',
    temperamentTags: '优雅,聪明,有领地意识,亲人',
    imgUrl: photo('fish-in-the-morning'),
    facts: {
      体长: '12–15 cm',
      水温: '25–28 ℃',
      寿命: '8–10 年',
      缸高: '≥ 45 cm',
      酸碱度: 'pH 6.0–7.2',
      原产地: '亚马孙流域',
    },
    scores: {
      intelligenceScore: 7,
      quietnessScore: 8.5,
      socialNeedsScore: 6,
      beginnerFriendlyScore: 6.5,
      spaceRequirementScore: 7.5,
    },
    chapters: {
      水质与鱼缸: [
        group('鱼缸', {
          水体: '一对成鱼至少 80 升，高缸比长缸更合适',
          造景: ['沉木', '皇冠草', '水榕'],
          水流: '偏缓，强水流会让它一直顶着游',
        }),
        group('换水', { 频率: '每周一次，每次四分之一', 温差: '新水与缸内相差不超过 1 ℃' }),
      ],
      喂食: [
        nested('每天', {
          feedingFrequency: '两次，三分钟内吃完',
          foodRecommendations: ['慈鲷颗粒', '丰年虾', '冻红虫'],
        }),
        leaf({ foodAvoidList: '牛心汉堡喂多了会伤肠胃，每周一次就够。' }),
      ],
      混养: '可以与鼠鱼、宝莲灯的成鱼混养。红绿灯等很小的鱼会被当成食物；会咬鳍的虎皮鱼不要放进来。',
      照片: [leaf({ galleryImages: [photo('fish-in-the-morning'), photo('fish-and-shrimp')] })],
    },
  },
  401: {
    englishName: 'Leopard Gecko',
    scientificName: 'Eublepharis macularius',
    summary: '会眨眼的地栖守宫，安静、耐养，尾巴胖说明身体好，是许多人的第一只爬宠。',
    temperamentTags: ['温顺', '安静', '夜行', '好养'],
    imgUrl: photo('lizard-basking'),
    facts: {
      体长: '18–25 cm',
      体重: '50–90 g',
      寿命: '15–20 年',
      热区: '31–33 ℃',
      湿度: '30–40 %',
      活动时间: '黄昏与夜晚',
    },
    scores: {
      quietnessScore: 9.5,
      beginnerFriendlyScore: 9,
      aloneToleranceScore: 9,
      overallCareDifficultyScore: 2.5,
      spaceRequirementScore: 2,
      kidFriendlyScore: 6,
    },
    chapters: {
      饲养环境: [
        group('饲养箱', {
          大小: '一只用 60 × 45 厘米，地面比高度重要',
          垫材: ['厨房纸', '爬宠地毯', '石板'],
          躲避: '热区、冷区和潮湿处各放一个躲避穴',
        }),
        group('温度与灯光', {
          temperatureTolerance: '热区 31–33 ℃，冷区 24–26 ℃，夜里不低于 20 ℃',
          灯光: '每天 12 小时弱光，加热垫要接温控器',
        }),
      ],
      喂食: [
        nested('吃什么', {
          foodRecommendations: ['蟋蟀', '杜比亚蟑螂', '黑水虻幼虫'],
          feedingFrequency: '幼体每天，成体每周两到三次',
          specialNutritionNotes: '活饵裹上钙粉再喂，每周一次加维生素 D3。',
        }),
        leaf({ foodAvoidList: '不喂果泥和蔬菜，也不喂野外捉来的虫。' }),
      ],
      健康: [
        group('常见问题', {
          commonDiseases: ['蜕皮不全', '代谢性骨病', '肠道堵塞'],
          healthCheckTips: '尾巴突然变细、一周不进食就该去看异宠医生。',
        }),
        leaf({ 蜕皮: '大约每月一次，潮湿躲避穴里垫上湿苔藓，脚趾上的旧皮要检查。' }),
      ],
    },
  },
  402: {
    englishName: 'Crested Gecko',
    scientificName: 'Correlophus ciliatus',
    summary: '睫毛一样的棘突、能贴在玻璃上的脚垫，吃果泥就能养好，喜欢凉爽潮湿。',
    temperamentTags: ['温顺', '夜行', '会跳跃', '好养'],
    imgUrl: photo('lizard-basking'),
    facts: {
      体长: '18–22 cm',
      体重: '35–55 g',
      寿命: '15–20 年',
      温度: '22–26 ℃',
      湿度: '60–80 %',
      原产地: '新喀里多尼亚',
    },
    scores: {
      quietnessScore: 9,
      beginnerFriendlyScore: 8.5,
      aloneToleranceScore: 9,
      overallCareDifficultyScore: 3,
      spaceRequirementScore: 3.5,
    },
    chapters: {
      饲养环境: [
        group('雨林缸', { 大小: '45 × 45 × 60 厘米，高度比地面重要', 布置: ['软木树皮', '藤条', '龟背竹', '苔藓'] }),
        group('温度与湿度', {
          temperatureTolerance: '超过 28 ℃ 会中暑，夏天比冬天更要当心',
          喷雾: '傍晚喷一次，让缸内在白天慢慢变干',
        }),
      ],
      喂食: [
        nested('吃什么', {
          foodRecommendations: ['守宫果泥粉', '蟋蟀'],
          feedingFrequency: '隔天傍晚放新鲜果泥，24 小时内取走',
        }),
      ],
      上手: '它会突然跳走：坐在地板上，用手接手让它自己走过来。尾巴断了不会再长，千万不要抓尾巴。',
    },
  },
  501: {
    englishName: 'Chinese Domestic Cat',
    summary: '陪伴中国家庭上千年的本土猫，花色多样，身体强健，容易照顾，很适合第一次养猫的人。',
    temperamentTags: '["聪明","独立","活泼","亲人","强健","机警"]',
    imgUrl: photo('cat-in-the-meadow'),
    facts: { 体型: '中型', 体重: '3–6 kg', 寿命: '13–18 年', 毛长: '短毛', 原产地: '中国', 价格区间: '0–800 元' },
    scores: {
      energyScore: 7.5,
      intelligenceScore: 8.5,
      trainabilityScore: 6,
      quietnessScore: 7,
      kidFriendlyScore: 7.5,
      aloneToleranceScore: 8,
      sheddingLevelScore: 4.5,
      beginnerFriendlyScore: 9.5,
    },
    chapters: {
      性格特点: [
        group('精力与智商', {
          energyLevel: '较高，早晚最活跃',
          intelligenceLevel: '高',
          intelligenceDescription: '认得自己的名字和开罐头的声音，几天就能学会用猫砂盆和猫门。',
        }),
        group('相处', { socialNeeds: '中等', recommendedOwners: ['上班族', '有孩子的家庭', '第一次养猫'] }),
      ],
      日常护理: [
        group('毛发', { groomingFrequency: '每周梳一次，换毛季隔天一次', hairSheddingLevel: '中等' }),
        group('家里', {
          livingEnvironmentSuitability: '公寓、平房都合适，窗户要装纱窗',
          猫砂盆: '比猫的数量多一个，每天铲两次',
        }),
      ],
      饮食营养: [
        nested('每天', {
          feedingFrequency: '成猫两到三餐',
          foodRecommendations: ['主食罐头', '猫粮', '冻干'],
          specialNutritionNotes: '湿粮能让不爱喝水的猫多喝水。',
        }),
        leaf({ foodAvoidList: ['洋葱', '葡萄', '巧克力', '百合'] }),
      ],
      健康医疗: [
        group('预防', {
          vaccinationSchedule: '幼猫三针猫三联，之后按抗体补打',
          dewormingRecommendation: '体外每月，体内每三个月',
          healthCheckTips: '七岁以后每年查一次肾功能。',
        }),
        leaf({ commonDiseases: ['口炎', '泌尿道感染', '肥胖'] }),
      ],
      购入领养: [
        leaf({ sourceType: '领养优先' }),
        leaf({ purchaseTips: '先看眼睛、耳朵和肛门是否干净，带回家后隔离两周再见家里的老猫。' }),
        leaf({ photos: [photo('cat-in-the-meadow'), photo('cat-on-the-sofa'), photo('cat-on-the-tower')] }),
      ],
    },
  },
  602: {
    englishName: 'Shiba Inu',
    summary: '表情丰富、爱干净的中小型犬，对主人忠诚，对陌生人矜持，换毛季会让吸尘器很忙。',
    temperamentTags: ['忠诚', '独立', '爱干净', '机警'],
    imgUrl: photo('dog-in-the-park'),
    facts: {
      体型: '中小型',
      体重: '8–11 kg',
      寿命: '12–15 年',
      毛长: '双层短毛',
      原产地: '日本',
      价格区间: '3000–8000 元',
    },
    scores: {
      energyScore: 8,
      intelligenceScore: 7.5,
      trainabilityScore: 5.5,
      sheddingLevelScore: 9,
      dailyExerciseScore: 7.5,
      beginnerFriendlyScore: 5.5,
    },
    chapters: {
      性格特点: [
        group('相处', {
          socialNeeds: '有自己的主意，不爱被一直抱着',
          kidFriendly: '和懂得分寸的孩子处得好',
          petFriendly: '幼年多认识别的狗，成年后才从容',
        }),
      ],
      日常护理: [
        group('每天', {
          dailyExerciseLevel: '早晚各半小时，出门必须牵绳',
          groomingFrequency: '平时每周两次，换毛季每天',
        }),
      ],
      健康医疗: [
        leaf({ geneticRisks: ['髌骨脱位', '过敏性皮炎', '青光眼'] }),
        leaf({ healthCheckTips: '总舔脚、总抓耳朵，多半是过敏。' }),
      ],
    },
  },
  1001: {
    englishName: 'Money Tree',
    scientificName: 'Pachira aquatica',
    family: '锦葵科',
    genus: '瓜栗属',
    summary: '寓意好又耐阴的大叶盆栽，最怕的是浇水太勤。',
    imgUrl: photo('balcony-in-bloom'),
    facts: { 高度: '0.3–2 m', 光照: '散射光', 温度: '18–30 ℃', 浇水: '10–15 天', 换盆: '两年一次', 毒性: '对猫狗无毒' },
    scores: {
      beginnerFriendlyScore: 8.5,
      overallCareDifficultyScore: 2.5,
      spaceRequirementScore: 5,
      aloneToleranceScore: 9,
    },
    chapters: {
      养护: [
        group('浇水', { 春夏: '盆土干到一指深再浇透', 秋冬: '每月一到两次，盆底不要积水' }),
        group('位置', { 光照: '明亮的窗边，避开正午直晒', 温度: '低于 10 ℃ 会掉叶，冬天离开阳台' }),
      ],
      常见问题: [
        leaf({ 黄叶: '老叶发黄多半是水多，新叶发黄多半是缺肥或缺光。' }),
        leaf({ 茎干发软: '根已经烂了：脱盆剪掉黑根，晾两天再上新土。' }),
      ],
    },
  },
}

/** What holds for a whole category, for breeds that still wait for their author. */
export const CATEGORY_TEXTS: Record<number, Draft> = {
  3: {
    imgUrl: photo('turtle-on-the-stone'),
    facts: {
      寿命: '30 年以上',
      晒背: '8–10 小时',
      热点: '30–35 ℃',
      水温: '22–28 ℃',
      喂食: '成体隔天',
      灯管: '半年一换',
    },
    scores: {
      beginnerFriendlyScore: 6.5,
      aloneToleranceScore: 9,
      quietnessScore: 9.5,
      overallCareDifficultyScore: 5,
      spaceRequirementScore: 6.5,
    },
    chapters: {
      住处: [
        group('晒背与温度', {
          晒台: '能让整只龟离开水面，正上方是晒背灯',
          UVB: '不能隔着玻璃；没有它，龟甲会变软',
          temperatureTolerance: '一头热一头凉，让它自己选',
        }),
        group('水', { 过滤: '按水体的两到三倍选过滤器', 换水: '每周三分之一，新水先调到同样的温度' }),
      ],
      喂食: [
        nested('吃什么', {
          foodRecommendations: ['龟粮', '小鱼虾', '绿叶菜'],
          feedingFrequency: '幼体每天，成体隔天，一次吃一个头那么大的量',
        }),
        leaf({ foodAvoidList: ['面包', '火腿', '菠菜'] }),
      ],
      健康: '眼睛肿、张嘴呼吸、浮在水面歪向一边，都要尽快去看异宠医生。新来的龟先单独养一个月。',
    },
  },
  5: {
    imgUrl: photo('cat-playing'),
    facts: {
      体重: '3–7 kg',
      寿命: '12–18 年',
      睡眠: '12–16 小时',
      喂食: '每天 2–3 餐',
      驱虫: '体外每月',
      体检: '每年一次',
    },
    scores: {
      beginnerFriendlyScore: 8,
      aloneToleranceScore: 7.5,
      kidFriendlyScore: 7,
      trainabilityScore: 5,
      groomingFrequencyScore: 5,
    },
    chapters: {
      到家第一周:
        '先给它一个安静的房间：猫砂盆、水、食物和一个能躲的箱子。前三天少抱它，等它自己走出来，再慢慢开放整个家。',
      喂食: [
        nested('每天', {
          feedingFrequency: '成猫两到三餐，幼猫四餐',
          foodRecommendations: ['主食罐头', '全价猫粮'],
          specialNutritionNotes: '换粮要用七到十天，旧粮里慢慢多加新粮。',
        }),
        leaf({ foodAvoidList: ['洋葱', '大蒜', '葡萄', '巧克力', '百合'] }),
      ],
      护理: [
        group('用品', {
          猫砂盆: '比猫的数量多一个，每天铲两次',
          猫抓板: '放在它睡觉的地方旁边',
          饮水: '离食盆远一点，许多猫更爱流动的水',
        }),
        group('毛发', { groomingFrequency: '短毛每周一次，长毛每天' }),
      ],
      健康: [
        group('预防', {
          vaccinationSchedule: '八周龄开始接种猫三联，三针完成',
          dewormingRecommendation: '体外每月，体内每三个月',
          healthCheckTips: '一整天不吃，或者总蹲砂盆却没有尿，当天就要就医。',
        }),
      ],
    },
  },
  6: {
    imgUrl: photo('dogs-meeting'),
    facts: {
      寿命: '10–15 年',
      遛弯: '每天 ≥ 2 次',
      喂食: '每天 2 餐',
      社会化: '3–14 周龄',
      驱虫: '体外每月',
      体检: '每年一次',
    },
    scores: {
      trainabilityScore: 7.5,
      dailyExerciseScore: 7,
      socialNeedsScore: 8.5,
      beginnerFriendlyScore: 7,
      aloneToleranceScore: 4.5,
    },
    chapters: {
      到家第一周:
        '固定的作息比玩具重要：吃饭、睡觉、出门都在差不多的时间。睡醒、吃完、玩好之后马上带去厕所，做对了立刻夸。',
      喂食: [
        nested('每天', {
          feedingFrequency: '成犬两餐，幼犬三到四餐',
          foodRecommendations: ['全价犬粮', '煮熟的瘦肉', '胡萝卜'],
          specialNutritionNotes: '能摸到肋骨、看得出腰身，就是合适的体重。',
        }),
        leaf({ foodAvoidList: ['巧克力', '葡萄', '洋葱', '木糖醇', '煮熟的骨头'] }),
      ],
      运动与训练: [
        group('每天', {
          dailyExerciseLevel: '小型犬半小时，中大型犬一小时以上，夏天避开中午',
          easeOfTrainingDescription: '每次五分钟，一天几次，用零食和夸奖，不用惩罚',
          aloneTolerance: '从几分钟开始练习独处，成犬也不要超过六小时',
        }),
      ],
      健康: [
        group('预防', {
          vaccinationSchedule: '六到八周龄开始，每三到四周一针；狂犬疫苗每年一次',
          dewormingRecommendation: '体外每月，体内每三个月',
          healthCheckTips: '反复干呕、肚子发胀，要马上去医院。',
        }),
      ],
    },
  },
  7: {
    imgUrl: photo('rabbit-in-the-garden'),
    facts: {
      寿命: '8–12 年',
      主食: '提摩西草',
      温度: '15–25 ℃',
      笼长: '≥ 1.2 m',
      放风: '每天 3 小时',
      绝育: '6 月龄后',
    },
    scores: {
      quietnessScore: 9,
      kidFriendlyScore: 5.5,
      socialNeedsScore: 7.5,
      overallCareDifficultyScore: 5.5,
      sheddingLevelScore: 7,
    },
    chapters: {
      喂食: [
        nested('每天', {
          主食: '不限量的干草，占食物的八成以上',
          foodRecommendations: ['提摩西草', '香菜', '油麦菜'],
          兔粮: '成兔每公斤体重约 25 克',
        }),
        leaf({ foodAvoidList: ['面包', '饼干', '土豆', '大量水果'] }),
      ],
      住处: [
        group('笼子', { 地面: '铺平整的垫子，铁丝网会磨破脚底', 厕所: '放在它自己选的角落，上面放干草' }),
        group('放风', { 电线: '先收好或套上管子', temperatureTolerance: '怕热，超过 28 ℃ 要降温' }),
      ],
      健康: '半天不吃不拉就是急症，要马上去看异宠医生。抱它时一手托胸一手托臀，不要提耳朵。',
    },
  },
  8: {
    imgUrl: photo('hamster-at-home'),
    facts: {
      寿命: '2–3 年',
      温度: '20–26 ℃',
      笼底: '≥ 80 × 50 cm',
      垫料: '≥ 15 cm',
      活动: '傍晚到清晨',
      同住: '一笼一只',
    },
    scores: {
      beginnerFriendlyScore: 8,
      aloneToleranceScore: 9.5,
      spaceRequirementScore: 3,
      kidFriendlyScore: 5,
      quietnessScore: 7,
    },
    chapters: {
      住处: [
        group('笼子', {
          垫料: ['纸棉', '白杨木屑'],
          跑轮: '跑起来背是直的：小型仓鼠 20 厘米，金丝熊 28 厘米',
          同住: '成年后会打架，一笼只住一只',
        }),
      ],
      喂食: [
        nested('每天', {
          foodRecommendations: ['混合鼠粮', '面包虫干', '西兰花'],
          feedingFrequency: '傍晚一次，约一汤匙',
        }),
        leaf({ foodAvoidList: ['杏仁', '柑橘', '巧克力', '生豆子'] }),
      ],
      上手: '头三天不打扰，之后每天傍晚用手心放零食，等它自己爬上来。低于 10 ℃ 它会假冬眠，要慢慢回暖。',
    },
  },
  9: {
    imgUrl: photo('parrot-at-home'),
    facts: {
      寿命: '8–20 年',
      温度: '18–28 ℃',
      睡眠: '10–12 小时',
      出笼: '≥ 1 小时',
      洗澡: '每周 2–3 次',
      空气: '远离厨房',
    },
    scores: {
      socialNeedsScore: 8.5,
      quietnessScore: 4,
      intelligenceScore: 8,
      beginnerFriendlyScore: 6.5,
      aloneToleranceScore: 4,
    },
    chapters: {
      鸟笼: [
        group('布置', {
          大小: '翅膀张开也碰不到两边',
          栖木: '粗细不同的天然树枝，脚才不会磨伤',
          位置: '靠墙、明亮、没有穿堂风',
        }),
      ],
      喂食: [
        nested('每天', {
          foodRecommendations: ['滋养丸', '带壳谷物', '青菜'],
          feedingFrequency: '早上换新粮，水每天换',
        }),
        leaf({ foodAvoidList: ['牛油果', '巧克力', '咖啡', '盐'] }),
      ],
      安全: '不粘锅过热时的烟会让鸟几分钟内死亡。出笼前关好窗，盖住水杯，停下吊扇。',
    },
  },
  10: {
    imgUrl: photo('balcony-in-bloom'),
    facts: {
      光照: '明亮散射光',
      温度: '15–28 ℃',
      浇水: '见干见湿',
      施肥: '春夏每月',
      换盆: '两年一次',
      湿度: '50 % 以上',
    },
    scores: {
      beginnerFriendlyScore: 8,
      overallCareDifficultyScore: 3,
      spaceRequirementScore: 4.5,
      aloneToleranceScore: 8,
    },
    chapters: {
      养护: [
        group('浇水', { 判断: '手指插进土里两厘米，干了再浇透', 排水: '盆底要有孔，托盘里的水半小时后倒掉' }),
        group('位置', { 光照: '离窗一两米，避开正午直晒', 清洁: '每月用湿布擦一次叶子' }),
      ],
      常见问题: [
        leaf({ 叶尖发干: '空气太干，或者自来水里的盐分积在土里。' }),
        leaf({ 黄叶: '下面的老叶慢慢黄是正常的；一下子黄一片，多半是水多了。' }),
      ],
    },
  },
  11: {
    imgUrl: photo('balcony-in-bloom'),
    facts: {
      光照: '≥ 4 小时',
      温度: '5–30 ℃',
      浇水: '干透浇透',
      土壤: '颗粒过半',
      施肥: '春秋少量',
      通风: '很重要',
    },
    scores: {
      beginnerFriendlyScore: 8,
      overallCareDifficultyScore: 3.5,
      spaceRequirementScore: 1.5,
      aloneToleranceScore: 9.5,
    },
    chapters: {
      养护: [
        group('浇水', { 春秋: '盆土全干、叶子微微发软时浇透', 夏冬: '高温和严寒时几乎断水' }),
        group('光照', { 日照: '光不够会长高变散，颜色变绿', 夏天: '中午遮一层纱' }),
      ],
      繁殖: '掰下一片完整的叶子，放在微潮的颗粒土上晾着，两三周后会长出根和小芽。',
    },
  },
  12: {
    imgUrl: photo('balcony-in-bloom'),
    facts: {
      光照: '≥ 5 小时',
      温度: '12–28 ℃',
      浇水: '表土干了就浇',
      施肥: '花期每两周',
      修剪: '花后',
      换盆: '每年早春',
    },
    scores: {
      beginnerFriendlyScore: 6,
      overallCareDifficultyScore: 5,
      spaceRequirementScore: 4,
      aloneToleranceScore: 5.5,
    },
    chapters: {
      养护: [
        group('开花', { 光照: '不开花多半是晒得不够', 施肥: '现蕾前换成磷钾多的肥，薄肥勤施' }),
        group('修剪', { 残花: '谢了就剪到第一对健康的叶子上方', 冬天: '剪去细弱和交叉的枝条' }),
      ],
      病虫害: [
        leaf({ 蚜虫: '嫩芽上成群的小虫，先用水冲，再喷肥皂水。' }),
        leaf({ 白粉病: '叶子上有白粉时剪掉病叶，让植株之间通风。' }),
      ],
    },
  },
}
