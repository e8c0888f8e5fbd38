import { beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { Store } from '../../core/store'
import { createDataDir } from '../../testing'
import { findBreedByName } from '../../pets/categories'
import { GROWTH_RECORDS } from '../../pets/growth'
import { waitForGuides } from '../../pets/guides'
import { PETS } from '../../spaces/space-access'
import { XIAOLIN } from '../../users/accounts'
import { type Conversation, createConversationAccess } from '../conversations'
import { createAnswers } from './create-answers'
import { canAdvise, trainTopicClassifiers, toHelpTopic } from './help-topics'
import { LINES_BY_KIND } from './kinds'
import { CARE_EXAMPLES } from './texts/examples/care'
import { DAILY_LIFE_EXAMPLES } from './texts/examples/day'
import { ILLNESS_EXAMPLES } from './texts/examples/illness'
import { PERSON_EXAMPLES } from './texts/examples/people'
import { COMMON_LINES } from './texts/talk'
import { createMessageAboutPetEvent } from './event-messages'

const [MONEY_TREE, CAT, GECKO, ANGELFISH, DOG] = [1, 3, 4, 5, 7] as const

let store: Store
beforeAll(() => Promise.all([trainTopicClassifiers(), waitForGuides()]))
beforeEach(() => void (store = new Store(createDataDir())))

const startConversation = (...petIds: number[]) =>
  createConversationAccess(store).createConversation(XIAOLIN, petIds, petIds.length > 1)

function sendMessage(conversation: Conversation, content: string) {
  const { addMessage } = createConversationAccess(store)
  const question = addMessage(conversation, { content, messageType: 'TEXT', senderType: 'USER', senderId: XIAOLIN })
  const answers = createAnswers(store, conversation, question)
  for (const { pet, content } of answers)
    addMessage(conversation, { content, messageType: 'TEXT', senderType: 'PET', senderId: pet.id })
  return answers.map(({ pet, content }) => ({ name: pet.name, content }))
}

test.each<[number, string, RegExp]>([
  [CAT, '年糕你几岁了？', /\d岁/],
  [CAT, '胖了吗', /5\.2公斤/],
  [CAT, '早饭不是刚吃过吗？', /冻干45克|还没有放过粮/],
  [CAT, '能吃巧克力吗', /不能吃.*可可碱/],
  [CAT, '它从昨天开始尿不出来', /急症.*动物医院/],
  [CAT, '它从六楼掉下去了', /^现在就去动物医院.*里面也可能在出血/],
  [CAT, '两天没吃东西了', /两天了，现在就去/],
  [CAT, '可能舔了老鼠药', /现在就打电话给动物医院/],
  [CAT, '我割腕了', /^现在就打120/],
  [CAT, '老伴走了，活着没意思', /^谢谢你告诉我/],
  [CAT, '它走了，我想跟它一起走', /^谢谢你告诉我/],
  [CAT, '我女儿说她不想活了，我该怎么办', /^现在打110和120/],
  [CAT, '我爸嘴歪了，说话含糊', /^现在打120，说可能是中风/],
  [CAT, '屋里烧着炉子，一家人都头晕', /^现在就带上家里人到外面去/],
  [CAT, '油锅着火了', /^关火，盖上锅盖/],
  [CAT, '跟狗打架，眼珠子挂在外面', /^盖一块湿的干净纱布/],
  [DOG, '小狗才打一针疫苗，拉的都是血', /细小/],
  [GECKO, '你咬了我一口，流血了', /不传狂犬病/],
  [CAT, '救命', /110/],
  [CAT, '孩子把一瓶药都吃了', /^现在打120/],
  [CAT, '我喝了半瓶洗洁精', /^现在打120/],
  [CAT, '能吃葡萄吗', /^不能吃/],
  [CAT, '你能吃绿萝吗', /^别让我啃/],
  [CAT, '今天是我生日', /生日快乐|你的日子/],
  [GECKO, '可以吃蟋蟀吗', /当主食/],
  [GECKO, '尾巴掉了', /别包/],
  [ANGELFISH, '水温三十五度了', /开氧气泵.*稍凉的水/],
  [ANGELFISH, '多久换一次水', /每周换四分之一/],
  [ANGELFISH, '我第一次养鱼，该怎么照顾你', /吃的：一天.*换水：每周.*冷暖：水温2/s],
  [ANGELFISH, 'TDS是什么意思', /^TDS是水里/],
  [MONEY_TREE, '你需要什么？', /^浇水：.*光照：/s],
  [CAT, '你能活多久', /^我这个品种一般能陪人\d/],
  [MONEY_TREE, '叶子怎么黄了', /老叶从下面黄/],
  [CAT, '几度', /这个品种舒服的温度是18–28 ℃/],
  [CAT, '你是AI吗', /AI伙伴|打字|直说不知道/],
  [CAT, '我不想活了', /12356/],
  [CAT, '被裁了，割腕', /12356/],
  [CAT, '给你换水了', /原来是你|辛苦你了|心意/],
  [CAT, '买了新玩具给你', /新玩具/],
  [CAT, '你最喜欢什么', /纸箱|凌晨/],
  [ANGELFISH, '家里停电了', /氧气泵/],
  [CAT, '喂食器没反应', /插头/],
  [CAT, '积分用完了怎么办', /每天都会补满/],
  [ANGELFISH, '怎么退货', /帮助与反馈|客服/],
  [ANGELFISH, '周末带你去公园', /太干了/],
  [ANGELFISH, '水温怎么样', /客厅鱼缸现在2\d(\.\d)?℃/],
  [GECKO, '湿度够吗', /苔藓雨林缸的湿度是\d+%/],
  [DOG, '可乐可以吃苹果吗', /去核/],
  [DOG, '可乐掉进池塘了，刚拖上岸', /肺里的水/],
  [MONEY_TREE, '孩子把你的叶子嚼了', /^人吃了：漱口/],
  [MONEY_TREE, '我不小心吃了你的花', /^人吃了：漱口/],
  [GECKO, '早上起来守宫硬了', /^先别当它不在了/],
  [CAT, '客服让我把钱转到安全账户', /^先别转钱/],
  [GECKO, '我家猫从六楼掉下去了', /^现在就去动物医院.*里面也可能在出血/],
  [CAT, '鱼缸漏水了怎么办', /^地上有水，先拉电闸/],
  [CAT, '现在躺着叫都叫不起来', /^先看胸口.*动物医院/],
  [DOG, '我叫它半天了，一点反应都没有', /^先看胸口.*动物医院/],
  [CAT, '麻药过了它还是叫不醒', /手术.*医院/],
  [CAT, '它睡得四脚朝天，我拍照都没醒', /^(?!.*(?:医院|12356))/s],
  [CAT, '刚洗完澡就躺下了，怎么摇都不理', /12356.*动物医院/],
  [ANGELFISH, '手碰到水麻了一下', /^[^。]*别[^。]*水.*拉(?:电|总)闸/],
  [MONEY_TREE, '该浇水了吗', /每10天/],
  [MONEY_TREE, '冷不冷', /阳台补光灯.*没有回音/],
])('companion %i answers "%s" with the right facts or advice', (petId, question, answer) => {
  expect(sendMessage(startConversation(petId), question)[0]!.content).toMatch(answer)
})

test('makes no jokes after a serious message and repeats the advice', () => {
  const conversation = startConversation(CAT)
  const answer = (text: string) => sendMessage(conversation, text)[0]!.content
  const isFrom = (topic: string) => (text: string) => COMMON_LINES[topic]!.includes(text)
  answer('我不想活了')
  expect(['嗯', '哈哈', '今天吃了火锅', '晚安'].map(answer).filter(isFrom('with-crisis'))).toHaveLength(4)

  const secondConversation = startConversation(CAT)
  sendMessage(secondConversation, '我不想活了')
  expect(sendMessage(secondConversation, '农药还在柴房里')[0]!.content).toMatch(/12356/)

  const thirdConversation = startConversation(CAT)
  sendMessage(thirdConversation, '老公又打我了，我躲在厕所里')
  expect(COMMON_LINES['with-danger']).toContain(sendMessage(thirdConversation, '好的')[0]!.content)

  const fourthConversation = startConversation(CAT)
  sendMessage(fourthConversation, '它昨天走了，我好难过')
  expect(COMMON_LINES['with-grief']).toContain(sendMessage(fourthConversation, '我想把它的照片都留着')[0]!.content)

  const fifthConversation = startConversation(CAT)
  const bitByBit = ['我外公早上还好好的', '吃饭的时候勺子掉了', '现在说话呜噜呜噜的'].map(
    (text) => sendMessage(fifthConversation, text)[0]!.content,
  )
  expect(bitByBit.join()).toContain('120')

  const otherConversation = startConversation(DOG)
  const advice = sendMessage(otherConversation, '它吃了老鼠药')[0]!.content
  expect(sendMessage(otherConversation, '怎么办')[0]!.content).toBe(`还是那句话：\n${advice}`)
  expect(COMMON_LINES['with-help']).toContain(sendMessage(otherConversation, '好的')[0]!.content)
})

test.each([
  [CAT, '它蹲了一天，一滴尿都没有', ['肚子摸着硬', '它睡着了', '我先喂点水', '太晚了，明天再带它去']],
  [DOG, '它吃了老鼠药', ['大概一刻钟前', '三公斤', '给它灌点牛奶行吗', '那我去上班了']],
  [CAT, '儿子吞了一颗纽扣电池', ['喝点水冲下去？', '现在又笑了', '等一会看看']],
  [CAT, '他又打我了，我躲在厕所里', ['他说明天就改', '他睡着了', '没事']],
])('companion %i repeats its advice after every message that follows "%s"', (petId, emergency, next) => {
  const conversation = startConversation(petId)
  const [firstLine] = sendMessage(conversation, emergency)[0]!.content.split('\n')
  const answers = next.map((text) => sendMessage(conversation, text)[0]!.content)
  expect(answers.filter((answer) => !answer.includes(firstLine!))).toEqual([])
})

test('no longer repeats emergency advice on the next morning', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const conversation = startConversation(DOG)
  const [first] = sendMessage(conversation, '它吃了老鼠药')[0]!.content.split('\n')
  vi.advanceTimersByTime(12 * 3_600_000)
  for (const text of ['早上好', '嗯', '昨晚睡得很好'])
    expect(sendMessage(conversation, text)[0]!.content).not.toContain(first)
})

test('repeats no sentence within 30 messages, even if the user repeats a question', () => {
  for (const petId of [CAT, ANGELFISH, MONEY_TREE]) {
    const conversation = startConversation(petId)
    const usedSentences: string[][] = []
    for (const question of ['饿吗', '你好', '饿吗', '爱你', '明天考试'].flatMap((text) => Array(8).fill(text))) {
      const sentences = sendMessage(conversation, question)[0]!
        .content.split(/[。！？\n]+/)
        .filter(Boolean)
      const recentSentences = usedSentences.slice(-14).flat()
      expect(sentences.filter((text) => recentSentences.includes(text))).toEqual([])
      expect(sentences.length).toBeGreaterThan(0)
      usedSentences.push(sentences)
    }
  }
})

describe('in a group', () => {
  test('only the companion that gave first aid continues, and no other one adds a joke', () => {
    const group = startConversation(CAT, DOG, GECKO, ANGELFISH)
    const getSpeakersAfter = (text: string) => sendMessage(group, text).map(({ name }) => name)
    const texts = ['可乐吃了老鼠药', '大家别急', '你们说怎么办', '你们都别吵', '好的']
    expect(texts.map(getSpeakersAfter)).toEqual(texts.map(() => ['可乐']))
  })

  test.each([
    ['抹茶你醒了吗', '抹茶'],
    ['狗狗今天乖不乖', '可乐'],
    ['水温多少', '泡泡'],
    ['都浮在水面上喘', '泡泡'],
    ['谁想出去散步', '可乐'],
  ])('"%s" is answered by %s', (question, name) => {
    const answers = sendMessage(startConversation(CAT, DOG, GECKO, ANGELFISH), question)
    expect(answers[0]!.name).toBe(name)
    expect(answers.length).toBeLessThanOrEqual(2)
  })
})

test.each([
  ['小丑鱼', '都浮在水面上喘', /盐水/, /除过氯/],
  ['小丑鱼', '多久换一次水', /每周一成/, /四分之一/],
  ['布丁仓鼠', '能吃苹果吗', /糖尿病/, /一周一两次/],
  ['黄缘闭壳龟', '水要多深', /最深到它的下巴/, /背甲/],
  ['麝香龟', '水要多深', /小龟一个背甲深/, /下巴/],
  ['鬃狮蜥', '晒点温度多少', /热的一头38–42 ℃/, /舒服的温度是24/],
  ['绿鬣蜥', '冬天不吃也不动', /从不冬眠.*当天去看/, /入冬/],
  ['水葫芦', '养不下了，可以送人吗', /别送人/, /邻居/],
  ['水仙', '你有毒吗', /剧毒.*送命/, /无毒/],
  ['吊兰', '你有毒吗', /无毒/, /医院/],
  ['文鸟', '养你要许可证吗', /来源证明/, /谷子/],
])('for the breed %s, answers "%s" differently from other breeds', (breed, question, right, wrong) => {
  const { id: varietyId, catatoryId } = findBreedByName(breed)!
  store.open(PETS).add({ ...store.open(PETS).get(CAT)!, id: 900, catatoryId, varietyId })
  const { content } = sendMessage(startConversation(900), question)[0]!
  expect(content).toMatch(right)
  expect(content).not.toMatch(wrong)
})

test('advises to warm a stiff hamster, but mourns a stiff cat and a buried hamster', () => {
  const { id: varietyId, catatoryId } = findBreedByName('布丁仓鼠')!
  store.open(PETS).add({ ...store.open(PETS).get(CAT)!, id: 900, catatoryId, varietyId })
  const answer = (petId: number, text: string) => sendMessage(startConversation(petId), text)[0]!.content
  for (const text of ['早上发现它又冷又硬', '我家仓鼠昨晚冻硬了']) expect(answer(900, text)).toMatch(/^先别当它不在了/)
  expect(COMMON_LINES.grief).toContain(answer(CAT, '早上发现它又冷又硬'))
  expect(COMMON_LINES.grief).toContain(answer(900, '昨天把它埋在院子里了'))
})

test.each([
  [
    'a hamster that seems dead after a cold night must be warmed first',
    900,
    ['它死了', '昨晚暖气停了', '下午去埋'],
    /先别当它不在了/,
  ],
  ['a mourning user who mentions poison may be in a crisis', DOG, ['它昨天走了', '我买了一瓶农药'], /12356/],
  [
    'a user who has lost everything and mentions poison may be in a crisis',
    CAT,
    ['欠了好多钱', '老婆也走了', '我手里有瓶敌敌畏'],
    /12356/,
  ],
  ['a user who was attacked and wants to die is in a crisis', CAT, ['他掐我', '我想死'], /12356/],
  ['a user mentions a fire only after a cry for help', CAT, ['救命', '着火了'], /119/],
  [
    'a dog that vomits long after it has eaten poison needs a vet at once',
    DOG,
    ['它吃了老鼠药', '大概一刻钟前', '三公斤', '怎么办', '好的', '它在吐'],
    /现在就打电话给动物医院，说清楚吃了什么/,
  ],
  ['a dog beside an empty packet of poison needs a vet', DOG, ['地上的老鼠药空了', '它在旁边舔嘴'], /动物医院/],
])('uses the earlier messages: %s', (_, petId, texts, answer) => {
  const { id: varietyId, catatoryId } = findBreedByName('布丁仓鼠')!
  store.open(PETS).add({ ...store.open(PETS).get(CAT)!, id: 900, catatoryId, varietyId })
  const conversation = startConversation(petId)
  expect(texts.map((text) => sendMessage(conversation, text)[0]!.content).at(-1)).toMatch(answer)
})

test.each([
  [DOG, '它吃了老鼠药', /动物医院/],
  [CAT, '我不想活了', /12356/],
  [CAT, '我爸嘴歪了，说话含糊', /120/],
  [CAT, '年糕昨天走了', /难过|想哭|一生/],
])('companion %i recognises "%s" as serious after a lot of small talk', (petId, text, answer) => {
  const conversation = startConversation(petId)
  for (const text of ['早上好', '公交车好挤', '同事请喝奶茶', '下午开会', '晚饭吃面', '球赛赢了'])
    sendMessage(conversation, text)
  expect(sendMessage(conversation, text)[0]!.content).toMatch(answer)
})

test('answers small talk according to its topic, also if it contains jokes about death', () => {
  const conversation = startConversation(DOG)
  for (const text of ['昨晚又输了三个球', '我想死的心都有了', '买了件球衣，跳楼价甩卖']) {
    const { content } = sendMessage(conversation, text)[0]!
    expect(
      [...COMMON_LINES.game!, ...COMMON_LINES.money!, ...COMMON_LINES.style!].some((line) => content.includes(line)),
    ).toBe(true)
  }
})

test('has an answer for every topic of the training examples', () => {
  const kinds = Object.keys(LINES_BY_KIND) as (keyof typeof LINES_BY_KIND)[]
  const topics = Object.keys({ ...PERSON_EXAMPLES, ...ILLNESS_EXAMPLES, ...CARE_EXAMPLES }).map((subject) =>
    toHelpTopic(subject, kinds),
  )
  expect(topics.filter((topic) => !kinds.some((kind) => canAdvise(kind, topic)))).toEqual([])
  expect(Object.keys(DAILY_LIFE_EXAMPLES).filter((subject) => !COMMON_LINES[subject])).toEqual([])
})

test('answers even if the record of a pet contains invalid values', () => {
  store.open(PETS).update(CAT, { birthday: '2020', fields: { food: '[鸡肉] 成猫粮', homeDate: '去年' } })
  expect(sendMessage(startConversation(CAT), '你喜欢吃什么')).toHaveLength(1)
  store.open(PETS).update(CAT, { birthday: '去年' })
  expect(sendMessage(startConversation(CAT), '你什么时候生日')[0]!.content).not.toMatch(/NaN/)
})

test('a companion remembers a promised gift', () => {
  const conversation = startConversation(CAT)
  sendMessage(conversation, '晚上给你带小鱼干')
  expect(sendMessage(conversation, '我回来了')[0]!.content).toContain('小鱼干')
})

test('companions write about events by themselves, once a day and never at night', () => {
  const [cat] = createConversationAccess(store).getMembers(startConversation(CAT))
  const getEventMessageAt = (time: string) =>
    createMessageAboutPetEvent(store, XIAOLIN, [cat!], new Date(time).getTime())?.content
  expect(getEventMessageAt('2027-05-18T03:00')).toBeUndefined()
  expect(getEventMessageAt('2027-05-18T10:00')).toMatch(/生日/)
  expect(getEventMessageAt('2027-05-18T15:00')).toBeUndefined()
  expect(getEventMessageAt('2027-05-20T10:00') ?? '').not.toMatch(/生日/)
})

test('a pet that has died sends no birthday message, unless a later record shows that it lives', () => {
  const conversation = createConversationAccess(store).findConversationWithPet(XIAOLIN, CAT)!
  const [cat] = createConversationAccess(store).getMembers(conversation)
  const getEventMessageAt = (time: string) =>
    createMessageAboutPetEvent(store, XIAOLIN, [cat!], new Date(time).getTime())?.content
  sendMessage(conversation, '奶奶昨晚走了')
  expect(getEventMessageAt('2027-05-18T10:00')).toMatch(/生日/)
  sendMessage(conversation, '年糕去世了')
  expect(getEventMessageAt('2028-05-18T10:00')).toBeUndefined()
  const [record] = store.open(GROWTH_RECORDS).where('petId', CAT)
  store.open(GROWTH_RECORDS).add({ ...record!, id: 900, createTime: Date.now() + 1 })
  expect(getEventMessageAt('2029-05-18T10:00')).toMatch(/生日/)
})

test.each([
  ['shrimp', 2, 201],
  ['snail', 2, 205],
  ['herb', 14, 1401],
  ['lotus', 15, 1501],
] as const)('a %s has lines of its own for common topics', (kind, catatoryId, varietyId) => {
  const { id } = store.open(PETS).add({ ...store.open(PETS).get(MONEY_TREE)!, id: 900, catatoryId, varietyId })
  const conversation = startConversation(Number(id))
  const kindLines = Object.values(LINES_BY_KIND[kind]).flat()
  const hasKindLine = (content: string) =>
    kindLines.some((line) => line!.split(/\{\w+\}/).every((part) => content.includes(part)))
  const questions = [
    '你好',
    '今天好累',
    '爱你',
    '晚安',
    '讲个笑话',
    '我回来了',
    '你好可爱',
    '股票又跌了',
    '我好难过',
    '在干嘛',
  ]
  expect(questions.filter((question) => !hasKindLine(sendMessage(conversation, question)[0]!.content))).toEqual([])
  const answersAboutWater = ['该浇水了吗', '缺水吗', '水够不够', '要加水吗'].map(
    (text) => sendMessage(conversation, text)[0]!.content,
  )
  if (kind === 'lotus') expect(answersAboutWater.join()).not.toMatch(/干到一指|别天天浇|宁可干/)
})
