import type { KnowledgeSection } from '../../app/data/pets/breed'

type Answers = Record<string, string | number | string[]>

// Documents call most fields "属性"; the app knows their names.
const fieldsOf = (answers: Answers) =>
  Object.entries(answers).map(([field, value], index) => {
    return { field, label: '属性', value, sort: index + 1 }
  })

/** The three forms in which a document has its sections. */
export const group = (sectionTitle: string, answers: Answers): KnowledgeSection => ({
  sectionTitle,
  fields: fieldsOf(answers),
})
const nested = (title: string, answers: Answers): KnowledgeSection => ({ title, sections: fieldsOf(answers) })
const leaf = (answers: Answers): KnowledgeSection => ({ ...fieldsOf(answers)[0], sort: undefined })

interface Draft {
  /** What stands in the head of the page. */
  facts: Record<string, string>
  scores: Record<string, number>
  chapters: Record<string, KnowledgeSection[] | string>
}

/** What holds for a whole category, for breeds that still wait for their author. */
export const CATEGORY_TEXTS: Record<number, Draft> = {
  3: {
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
