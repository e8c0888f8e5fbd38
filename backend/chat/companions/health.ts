import type { Kind } from './kinds'
import type { Lines } from './lines'
import { CARE, PEOPLE, UNCLEAR } from './texts/care'

/** Kinds that fall ill in the same manner. */
type Group = keyof typeof CARE

const GROUPS: Record<Kind, Group> = {
  cat: 'cat',
  dog: 'dog',
  rabbit: 'small',
  hamster: 'small',
  bird: 'bird',
  turtle: 'reptile',
  gecko: 'reptile',
  lizard: 'reptile',
  fish: 'fish',
  shrimp: 'shrimp',
  snail: 'shrimp',
  leaf: 'plant',
  succulent: 'plant',
  flower: 'plant',
  herb: 'plant',
  lotus: 'waterPlant',
}

/** What to do about a concern; undefined when this kind cannot have it. */
export function adviceFor(kind: Kind, concern: string): string | undefined {
  const advice: Lines = concern === 'unclear' ? UNCLEAR : CARE[GROUPS[kind]]
  return (PEOPLE[concern] ?? advice[concern === 'unclear' ? GROUPS[kind] : concern])?.[0]
}

// ---- What may be eaten ----------------------------------------------------------------------------------------------

type Food = [names: RegExp, answers: Partial<Record<Group | 'all', string>>]

/** "!" at the start: it is poison, and who has eaten it needs a vet now. */
const FOODS: Food[] = [
  [
    /面包虫|大麦虫|蟋蟀|蛐蛐|杜比亚|樱桃蟑螂|蚂蚱|蜡虫|蚕|蚯蚓|红虫|(?<![驱打杀除])虫(?!药|草)/,
    {
      reptile:
        '吃虫子的可以。蟋蟀和杜比亚当主食，别比两眼之间宽，喂之前蘸一点钙粉；面包虫、大麦虫和蜡虫油多，当零食。野外抓的别给，可能带着农药',
      bird: '可以当零食，几条就好',
      small: '仓鼠可以一周一两条面包虫，兔子不吃虫子',
      fish: '冻的红虫化开冲一下可以，一周两三次，活的可能带病',
      cat: '咬一口没关系，别当饭，野外的可能带寄生虫',
      dog: '咬一口没关系，别当饭，野外的可能带寄生虫',
    },
  ],
  [/巧克力|可可/, { all: '!巧克力不能吃，里面的可可碱会伤心脏和神经，越黑的越危险' }],
  [/洋葱|大?葱|大?蒜|韭菜/, { all: '!葱、蒜、洋葱都不能吃，会破坏红血球，煮熟了也一样' }],
  [/葡萄|提子/, { all: '!葡萄和葡萄干不能吃，几颗就可能伤到肾', bird: '去籽的葡萄可以尝一小块，糖多，别天天给' }],
  [/木糖醇|口香糖|无糖/, { all: '!木糖醇不能吃，会让血糖掉到危险的程度' }],
  [/酒|咖啡|茶|可乐(?!吗)/, { all: '!酒、咖啡和茶都不能喝' }],
  [/百合/, { all: '这个别吃，养花也避开', cat: '!百合对猫有剧毒，花粉和花瓶里的水都算，几天就会肾衰竭' }],
  [
    /(?<!鼠|螂|虫|农|毒)药|布洛芬|对乙酰|感冒灵/,
    { all: '!人的药不能喂，一片感冒药就可能要命。如果吃药的是你自己，现在就打120' },
  ],
  [/牛油果|鳄梨/, { all: '牛油果不要喂，果肉太油，核会卡住', bird: '!牛油果对鸟有毒', small: '!牛油果对我们有毒' }],
  [/骨头/, { all: '熟骨头不要给，会裂成尖片划伤肠胃' }],
  [/牛奶|奶茶|奶(?!酪|粉)/, { all: '牛奶别喝，多半会拉肚子，要喝就喝宠物专用的' }],
  [
    /鸡胸|鸡肉|牛肉|鱼肉|三文鱼|虾/,
    {
      cat: '煮熟不放盐就可以，当零食，别当正餐',
      dog: '煮熟不放盐、去掉骨头就可以',
      bird: '偶尔一丝煮熟的可以',
      small: '这个不适合我',
      reptile: '龟可以偶尔吃一点，守宫不吃肉块',
    },
  ],
  [
    /鸡蛋|蛋黄/,
    {
      cat: '煮熟的蛋黄一周一两次可以',
      dog: '煮熟的可以，一周两三次',
      bird: '煮熟的一小点可以',
      small: '仓鼠可以吃一点煮熟的蛋白，兔子不行',
    },
  ],
  [
    /苹果|梨/,
    {
      dog: '去核切小块可以',
      small: '去籽切一小片，一周一两次',
      bird: '去籽切小块可以',
      cat: '去核尝一口没关系，反正我尝不出甜味',
      reptile: '少量可以，看品种',
    },
  ],
  [
    /西瓜|哈密瓜|香蕉|草莓|蓝莓/,
    {
      dog: '去籽去皮可以吃几块，糖多别贪',
      small: '指甲盖那么大一块，一周一次',
      bird: '小块可以',
      cat: '尝一口没关系，不过我尝不出甜味',
      reptile: '吃果泥的守宫和吃草的可以尝一点，一周一次，只吃虫子的不用给',
    },
  ],
  [
    /胡萝卜|南瓜|红薯/,
    {
      dog: '蒸熟的可以，肚子也舒服',
      cat: '蒸熟的南瓜拌一小勺可以',
      small: '少量可以，糖比看起来多',
      bird: '可以，切碎一点',
      reptile: '切丝少量可以，看品种',
    },
  ],
  [
    /生菜|白菜|菠菜|青菜|香菜|蔬菜/,
    {
      small: '深绿色的叶子可以，洗净晾干，一次一样慢慢加',
      reptile: '吃草的可以天天有绿叶，菠菜少给',
      bird: '洗净可以',
      dog: '煮熟的可以吃一点',
      fish: '烫软切碎的可以尝一点',
      shrimp: '烫软的菠菜最好，吃剩的当天捞走',
    },
  ],
  [
    /夏威夷果|坚果|花生|瓜子/,
    {
      all: '太油，别给',
      dog: '!夏威夷果对狗有毒，别的坚果也太油',
      bird: '原味的几粒当零食可以，别当饭',
      small: '仓鼠可以一两粒原味的，兔子不行',
    },
  ],
  [
    /酸奶|奶酪/,
    { all: '这个不适合我', cat: '无糖的舔一小口没关系，拉肚子就停', dog: '无糖的一小勺没关系，拉肚子就停' },
  ],
  [/冰淇淋|糖|榴莲|芒果/, { all: '太甜太油，别给；无糖的更不行，木糖醇有毒' }],
  [/面包(?!虫)|饼干|蛋糕|薯片|火腿|香肠|辣条|方便面|火锅/, { all: '这是给人吃的，盐、油、糖都太多，闻一下就好' }],
  [/米饭|面条|馒头/, { all: '偶尔一小口没关系，不能当饭', fish: '不要，会把水弄坏', shrimp: '不要，会把水弄坏' }],
]

const answerFor = (group: Group, text: string) => {
  const answers = FOODS.find(([names]) => names.test(text))?.[1]
  return answers?.[group] ?? answers?.all
}

/** What to do when something poisonous has been eaten; undefined when it isn't known as that. */
export function poisonAdvice(kind: Kind, text: string): string | undefined {
  const answer = answerFor(GROUPS[kind], text)
  if (!answer?.startsWith('!')) return undefined
  return `${answer.slice(1)}。如果已经吃下去了，现在就联系动物医院，说清楚吃了多少、多久以前，别等出现症状。`
}

/** Whether something may be eaten; undefined when nobody knows what is meant. */
export function foodAdvice(kind: Kind, text: string): string | undefined {
  const group = GROUPS[kind]
  if (group === 'plant' || group === 'waterPlant')
    return '我不吃这些，倒进盆里会招虫子。要加餐的话，生长季一个月一次薄肥就够。'
  const answer = answerFor(group, text)
  return answer && `${answer.replace('!', '')}。`
}
