import type { BreedKnowledge, KnowledgeSection, KnowledgeTab } from '../app/data/breed'
import { API_ENDPOINTS } from '../app/services/endpoints'
import { type Area, ok } from './area'
import { varietyOf } from './categories'

type Answers = Record<string, string | number | string[]>

const photo = (name: string) => `/static/sample/photo/${name}.jpg`

// Documents call most fields "属性"; the app knows their names.
const fieldsOf = (answers: Answers) =>
  Object.entries(answers).map(([field, value], index) => {
    const label = /photos|Images/.test(field) ? '照片' : '属性'
    return { field, label, value, sort: index + 1 }
  })

/** The three forms in which a document has its sections. */
const group = (sectionTitle: string, answers: Answers): KnowledgeSection => ({
  sectionTitle,
  fields: fieldsOf(answers),
})
const nested = (title: string, answers: Answers): KnowledgeSection => ({ title, sections: fieldsOf(answers) })
const leaf = (answers: Answers): KnowledgeSection => ({ ...fieldsOf(answers)[0], sort: undefined })

interface Draft extends BreedKnowledge {
  /** What stands in the head of the page. */
  facts: Record<string, string>
  scores: Record<string, number>
  chapters: Record<string, KnowledgeSection[] | string>
}

/** By the breed's id. */
const DRAFTS: Record<number, Draft> = {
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

function documentOf(id: number, { facts, scores, chapters, ...head }: Draft): BreedKnowledge {
  const overview: KnowledgeTab = {
    name: 'overview',
    sort: 1,
    sections: [{ fields: Object.entries(facts).map(([label, value]) => ({ label, value })) }],
  }
  const rest = Object.entries(chapters).map(([title, content], index): KnowledgeTab => ({
    name: `chapter${index + 1}`,
    title,
    sort: index + 2,
    ...(typeof content === 'string' ? { content } : { sections: content }),
  }))
  const rating: KnowledgeTab = { name: 'rating', title: '综合评分', sort: 99, sections: [group('满分 10 分', scores)] }
  return { ...head, name: varietyOf(id)!.name, updatedAt: '2026-05-30', tabs: [overview, ...rest, rating] }
}

/** What is known about breeds; most of them still wait for their author. */
export const knowledge: Area = ({ api }) => {
  api.post(API_ENDPOINTS.PET.KNOWLEDGE_GET, ({ input }) => {
    const name = input.text('name')
    const named = Object.keys(DRAFTS).find((id) => name && varietyOf(id)?.name === name)
    const id = input.number('varietyId') || Number(named)
    const draft = DRAFTS[id]
    return ok(draft && documentOf(id, draft))
  })
}
