import type { Facts } from './facts'
import type { CompanionKind } from './kinds'

const PLANT_NEEDS: Facts = {
  warmth: '15–28 ℃',
  lampHours: '八到十二个小时',
  watering: '7–10 天',
  poison: '拿不准就当有毒，放到猫狗和小孩够不着的地方。百合、夹竹桃、滴水观音、水仙最要小心。',
  papers: '花市里买的不用许可证。野外的别挖，许多受保护。',
  givingUp: '送给邻居，或者放到小区的共享角。',
}
const REPTILE_NEEDS: Facts = {
  lampHours: '十到十二个小时',
  hibernation: '不让它睡最稳妥，灯和加热照开。',
  papers: '只买人工繁殖、有来源证明的，票据一直留着。许多品种受保护，拿不准，先问当地林业或渔业部门。',
  givingUp: '找人接手，或者联系救助机构，别放到野外。',
}
const TANK_NEEDS: Facts = { homeSize: '20 升', lampHours: '六到八个小时', newWater: '同温、除过氯的水' }
const SMALL_WATER_CHANGE = '每周换一成，新水先除氯，慢慢滴进去。'

/**
 * The needs of each kind of companion, such as its temperature. Each key is the name of a placeholder in the advice. If
 * the guide to a breed contains a value, that is used instead.
 */
export const NEEDS_BY_KIND: Record<CompanionKind, Facts> = {
  cat: { warmth: '18–28 ℃', meals: '两到三顿', playTime: '20–40 分钟', neuterAge: '四到六个月大' },
  dog: {
    warmth: '10–26 ℃',
    meals: '两顿',
    walks: '1–2 小时',
    bathEvery: '一两个月',
    neuterAge: '小型犬半岁到一岁、大型犬一岁到一岁半',
    papers: '先打狂犬疫苗，再办狗证。大型犬和烈性犬有的城市不让养，先问当地公安。',
  },
  rabbit: { warmth: '12–24 ℃', homeSize: '3 m²' },
  hamster: { warmth: '18–26 ℃', homeSize: '0.5 m²', portion: '小的五克、大的十克' },
  bird: {
    warmth: '18–28 ℃',
    homeSize: '60 cm宽',
    portion: '一到两小勺',
    papers: '虎皮、玄凤和金丝雀不用许可证。别的鹦鹉多半受保护，先问当地林业部门。',
  },
  turtle: {
    ...REPTILE_NEEDS,
    warmth: '热的一头30–33 ℃，别处24–28 ℃',
    homeSize: '80 cm长',
    meals: '隔天一次',
    waterDepth: '抬头就能换气。不会游泳的，最深到它的下巴。',
  },
  gecko: { ...REPTILE_NEEDS, warmth: '热的一头31–33 ℃，别处24–28 ℃', homeSize: '60 cm长', meals: '两三天一次' },
  lizard: { ...REPTILE_NEEDS, warmth: '热的一头38–42 ℃，别处24–30 ℃', homeSize: '120 cm长', meals: '一周两三次' },
  fish: {
    ...TANK_NEEDS,
    warmth: '热带鱼24–28 ℃、金鱼锦鲤18–24 ℃',
    homeSize: '40 升',
    meals: '一到两次',
    waterChange: '每周换四分之一。自来水先除氯，和缸里的水一样暖。',
  },
  shrimp: { ...TANK_NEEDS, warmth: '20–25 ℃', meals: '两天喂一次', waterChange: SMALL_WATER_CHANGE },
  snail: { ...TANK_NEEDS, warmth: '20–26 ℃', meals: '两天喂一次', waterChange: SMALL_WATER_CHANGE },
  leaf: PLANT_NEEDS,
  succulent: { ...PLANT_NEEDS, watering: '14–21 天' },
  flower: PLANT_NEEDS,
  herb: PLANT_NEEDS,
  lotus: { ...PLANT_NEEDS, warmth: '20–32 ℃' },
}
