/*
 * Creates the posts, questions, answers and comments of a new installation. The content is written
 * as compact literals with an age instead of a date, and the exported functions turn these into
 * complete records, sorted from oldest to newest. Ages are subtracted from the current time, so
 * the content looks recent whenever it is created. The records refer to each other by fixed ids:
 * answers name their question, comments name their post, and question 101 names its accepted
 * answer. The sample marks use these ids too, so changing one means changing every place that
 * refers to it.
 */
import { POST_TYPE } from '../../app/data/general/codes'
import { COLLECTOR, FRIEND, PERSON, XIAOLIN } from '../users/sample-users'
import type { Answer, Comment, Post } from './writings'

/**
 * These are milliseconds, like the result of `Date.now()`, from which the ages are subtracted. An
 * age of `15 * DAY` is 1,296,000,000.
 */
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * A name without a slash is a file in the photo folder: 'cat-playing' becomes
 * '/static/sample/photo/cat-playing.jpg'. A name with a slash contains its own folder:
 * 'moment/box' becomes '/static/sample/moment/box.jpg'.
 */
const buildPhotoUrl = (name: string) => `/static/sample/${name.includes('/') ? name : `photo/${name}`}.jpg`
/**
 * Writes the same JSON that the app sends for new posts. `parsePictureUrls()` in the posts module
 * reads it and ignores entries whose type isn't 'image'. Without photos the result is an empty
 * text, which is read there as an empty list.
 */
const createMediaJson = (photoNames: string[]) =>
  photoNames.length ? JSON.stringify(photoNames.map((name) => ({ type: 'image', url: buildPhotoUrl(name) }))) : ''

/**
 * What a sample must contain, while `createPost()` has defaults for the rest. `photos` and `ago`
 * are not fields of a post; they exist only here and are converted to `media` and `createTime`.
 */
type SamplePost = Partial<Post> &
  Pick<Post, 'id' | 'creator' | 'title' | 'content'> & { photos?: string[]; ago: number }

/**
 * Takes `photos` and `ago` out of the sample, so that they don't end up in the saved post. The
 * remaining fields come last and replace the defaults, which is how articles and questions get
 * their type. A post with an `ago` of `3 * HOUR` gets a `createTime` 10,800,000 milliseconds
 * before the call.
 */
const createPost = ({ photos = [], ago, ...post }: SamplePost): Post => ({
  type: POST_TYPE.IDEA,
  media: createMediaJson(photos),
  likes: 0,
  favourites: 0,
  views: 0,
  createTime: Date.now() - ago,
  ...post,
})

/**
 * An article in HTML. Its picture is part of the text and not of `media`, so `toPostRecord()`
 * finds neither an image nor a cover for it. The text starts with a line break because of the way
 * it is written here, which `trim()` removes when the post is created.
 */
const WINTER_PLANTS = `
<p>每年十一月，群里都有人问同一句话：叶子怎么又黄了。冬天养植物，难的从来不是冷，是<strong>我们太想照顾它</strong>。</p>
<h2>先看光，再看水</h2>
<p>冬天的光只有夏天的三分之一。光少了，它喝得就少；这时候还按夏天的次数浇，根就泡坏了。</p>
<img src="${buildPhotoUrl('balcony-in-bloom')}" alt="入冬前的阳台">
<ul><li>手指插进土里两节，干了再浇</li><li>浇就浇透，盘子里的水半小时后倒掉</li><li>中午浇，别在晚上</li></ul>
<h2>暖气旁边不是好位置</h2>
<p>叶尖发焦，十有八九是空气太干。把它挪到离暖气两米远的地方，旁边放一盆水，比每天喷叶子有用。</p>
<blockquote>叶子黄了别急着补肥。冬天的根吃不下，补得越多伤得越重。</blockquote>
<h2>一张可以贴在墙上的表</h2>
<table><tbody><tr><th>植物</th><th>多久浇一次</th></tr><tr><td>绿萝</td><td>十天</td></tr><tr><td>龟背竹</td><td>两周</td></tr><tr><td>多肉</td><td>一个月</td></tr></tbody></table>
<p>等到立春那天，把它搬回窗边。你会看到第一片新叶，比什么都值得。<span style="color: #2196f3;">#冬季养护</span> </p>`

/**
 * Also HTML, but without a picture. This text and the next one are used untrimmed, so their posts
 * start with a line break.
 */
const RAINY_SEASON = `
<p>断水、通风、别心疼。叶子皱一点没关系，烂根才是真的没救。</p>
<h2>三件马上能做的事</h2>
<ol><li>把花盆垫高两厘米，让盆底也能透气</li><li>风扇开最小档，对着墙吹</li><li>底部发软的叶子摘掉，伤口晾两天再碰水</li></ol>
<p>等太阳出来也别急着搬出去晒，先放在纱帘后面过三天。</p>`

/**
 * The picture URL comes from the same function as those of the photo posts, so moving the sample
 * files needs a change in one place only.
 */
const DRINKING = `
<p>猫的祖先住在沙漠，口渴的时候自己都不知道。等它想起来喝水，往往已经晚了。</p>
<ol><li>多放几个碗，分在不同的房间</li><li>水碗离饭盆远一点</li><li>碗要宽，别碰到胡子</li><li>湿粮里加一勺温水</li><li>换成流动的水：最后一个最管用</li></ol>
<img src="${buildPhotoUrl('cat-on-the-sofa')}" alt="喝饱了的猫">
<p>一只四公斤的猫，一天连吃带喝大约要两百毫升。连着两天尿团变少，就该去看医生了。</p>`

/**
 * An article in plain text: blank lines separate the paragraphs, and there are no tags. With the
 * HTML articles above, the samples cover both forms of article content. Its post sets `coverImage`
 * itself, because it has no photos from which a cover could be taken.
 */
const AXOLOTL = `六角恐龙一辈子不长大，带着外鳃住在水里。

它怕热。16 到 20℃ 最舒服，超过 23℃ 就开始不吃东西，外鳃往前卷。夏天用风扇对着水面吹，能降两三度；再热就要用冷水机。

它的皮肤没有鳞片，缸里不要放尖石头，也不要铺能吞进嘴里的小石子。

一周喂三次就够，红虫和切段的蚯蚓都好。吃剩的当天捞走。

断了的腿会自己长回来，大约要两个月。这段时间水干净比什么药都重要。`

/** Creates the posts and questions of a new installation, oldest first. */
export const createSamplePosts = (): Post[] =>
  [
    createPost({
      id: 1,
      creator: COLLECTOR,
      title: '开缸第三十天，水终于清了',
      photos: ['fish-in-the-morning', 'fish-and-shrimp'],
      likes: 268,
      favourites: 41,
      views: 3120,
      ago: 15 * DAY,
      content: '前两周一直发白，忍住没有换水。今天早上打开灯，一眼看到底。',
    }),
    createPost({
      id: 2,
      creator: FRIEND,
      title: '花卷今天学会了跑轮',
      photos: ['hamster-at-home'],
      likes: 97,
      views: 840,
      ago: 14 * DAY,
      content: '从晚上九点跑到凌晨三点，我也跟着没睡。',
    }),
    createPost({
      id: 3,
      type: POST_TYPE.ARTICLE,
      creator: COLLECTOR,
      title: '南方梅雨季，多肉怎么熬过去',
      likes: 431,
      favourites: 260,
      views: 9800,
      ago: 13 * DAY,
      content: RAINY_SEASON,
    }),
    createPost({
      id: 4,
      creator: FRIEND,
      title: '第一次带它去公园',
      photos: ['dog-in-the-park'],
      likes: 156,
      views: 1510,
      ago: 12 * DAY,
      content: '见到每一只狗都想打招呼，回家路上睡着了。',
    }),
    createPost({
      id: 5,
      creator: COLLECTOR,
      title: '阳台开满花的那个早晨',
      photos: ['balcony-in-bloom'],
      likes: 512,
      views: 4400,
      ago: 11 * DAY,
      content: '去年冬天埋下去的，差点忘了。',
    }),
    createPost({
      id: 6,
      creator: COLLECTOR,
      title: '陆龟晒背的正确姿势',
      photos: ['turtle-on-the-stone'],
      likes: 88,
      views: 700,
      ago: 10 * DAY,
      content: '灯离背甲三十厘米，石头要能爬上去，也要能下得来。',
    }),
    createPost({
      id: 7,
      type: POST_TYPE.ARTICLE,
      creator: FRIEND,
      title: '猫咪不爱喝水，试试这五个办法',
      likes: 1204,
      favourites: 933,
      views: 28_300,
      ago: 9 * DAY,
      content: DRINKING,
    }),
    createPost({
      id: 8,
      creator: COLLECTOR,
      title: '它在树枝上趴了一整天',
      photos: ['lizard-basking'],
      likes: 73,
      views: 560,
      ago: 8 * DAY,
      content: '我以为它是假的，直到喂食时间。',
    }),
    createPost({
      id: 9,
      creator: FRIEND,
      title: '兔子的胡萝卜其实不能多吃',
      photos: ['rabbit-in-the-garden'],
      likes: 340,
      views: 5200,
      ago: 7 * DAY,
      content: '糖分太高。主食是草，草，还是草。',
    }),
    createPost({
      id: 10,
      creator: COLLECTOR,
      title: '会说早安的鹦鹉',
      photos: ['parrot-on-the-perch'],
      likes: 645,
      views: 8100,
      ago: 6 * DAY,
      content: '教了三个月没开口，结果跟闹钟学会了。',
    }),
    createPost({
      id: 11,
      creator: FRIEND,
      title: '两只狗第一次见面',
      photos: ['dogs-meeting'],
      likes: 129,
      views: 990,
      ago: 5 * DAY,
      content: '先闻，再绕圈，然后就再也分不开了。',
    }),
    createPost({
      id: 12,
      creator: COLLECTOR,
      title: '爬架最高处永远是它的',
      photos: ['cat-on-the-tower'],
      likes: 221,
      views: 1800,
      ago: 4 * DAY,
      content: '买了三个窝，一个没睡。',
    }),
    createPost({
      id: 21,
      creator: PERSON.阿树,
      title: '开缸第 30 天，水草终于爆了',
      photos: ['tank-in-bloom', 'fish-side-by-side', 'cat-playing', 'snail-on-the-grass'],
      tags: ['水草缸', '开缸日记', '新手养鱼'],
      address: '杭州 · 滨江',
      likes: 1203,
      favourites: 356,
      views: 12_600,
      ago: 3 * HOUR,
      content:
        '从一缸浑水到一片小森林：每天开灯 7 小时，每周换三分之一的水，剩下的交给时间。昨晚关灯前，两条小家伙第一次并排游了一圈。',
    }),
    createPost({
      id: 22,
      type: POST_TYPE.ARTICLE,
      creator: PERSON.植物社,
      title: '冬天养绿植：少浇水，多看光',
      likes: 866,
      favourites: 1450,
      views: 31_000,
      ago: 2 * DAY,
      content: WINTER_PLANTS.trim(),
    }),
    createPost({
      id: 23,
      type: POST_TYPE.ARTICLE,
      creator: PERSON.周医生,
      title: '六角恐龙：一直不长大的水下住客',
      coverImage: buildPhotoUrl('fish-and-shrimp'),
      likes: 312,
      favourites: 520,
      views: 7400,
      ago: 20 * DAY,
      content: AXOLOTL,
    }),
    createPost({
      id: 24,
      creator: XIAOLIN,
      title: '年糕占了我的椅子',
      photos: ['cat-on-the-sofa'],
      likes: 34,
      views: 260,
      ago: 26 * HOUR,
      content: '站着开完了一个会。#猫咪日常 它还打呼噜。',
    }),
    createPost({
      id: 25,
      creator: PERSON.小满,
      title: '',
      likes: 12,
      views: 95,
      ago: 50 * MINUTE,
      content: '新缸第三天，忍住，不放鱼。',
    }),
    createPost({
      id: 26,
      creator: XIAOLIN,
      title: '猫窝三百，纸箱完胜',
      photos: ['moment/box'],
      likes: 386,
      views: 2900,
      ago: 3 * DAY,
      content: '猫窝在旁边放了一周，连闻都没闻。',
    }),
    createPost({
      id: 27,
      creator: XIAOLIN,
      title: '向日葵开了，猫先到',
      photos: ['moment/balcony'],
      likes: 214,
      views: 1700,
      ago: 16 * DAY,
      content: '本来想拍花。',
    }),
    createPost({
      id: 28,
      creator: XIAOLIN,
      title: '年糕的午间电视',
      photos: ['moment/tank'],
      likes: 97,
      views: 880,
      ago: 22 * DAY,
      content: '每天十二点准时坐好，鱼游到哪头看到哪。',
    }),
    createPost({
      id: 29,
      creator: XIAOLIN,
      title: '橘猫晒太阳的四种姿势',
      photos: ['cat-playing', 'moment/balcony', 'cat-on-the-tower', 'moment/sofa'],
      likes: 152,
      views: 1330,
      ago: 70 * MINUTE,
      content: '第三种需要一点天赋，第四种需要一张沙发。',
    }),
    createPost({
      id: 30,
      creator: PERSON.老顾,
      title: '每天十点，它准时上岸晒太阳',
      photos: ['turtle-on-the-stone'],
      likes: 128,
      views: 1040,
      ago: 40 * MINUTE,
      content: '比我上班还准。',
    }),
    createPost({
      id: 31,
      creator: PERSON.青苔,
      title: '带它去窗边晒太阳',
      photos: ['parrot-on-the-perch'],
      likes: 75,
      views: 610,
      ago: 5 * DAY,
      content: '晒着晒着就开始唱歌。',
    }),
    createPost({
      id: 32,
      type: POST_TYPE.ARTICLE,
      creator: PERSON.植物社,
      title: '多肉晒太阳时间表',
      likes: 902,
      favourites: 740,
      views: 15_200,
      ago: 3 * DAY,
      content:
        '<p>春秋全天，夏天只晒早上，冬天搬到南窗。</p><p>刚换盆的先躲一周，再从半天晒起。叶子边上发红是高兴，中间发白是晒伤。</p>',
    }),
    createPost({
      id: 101,
      type: POST_TYPE.QUESTION,
      creator: PERSON.汤圆,
      title: '六角恐龙三天没吃饭，病了吗？',
      likes: 58,
      views: 1285,
      ago: 4 * DAY,
      content: '到家一周，水温 24℃。前几天见到红虫就扑过来，现在趴在角落不动，外鳃也往前卷。',
      bestAnswerId: 202,
    }),
    createPost({
      id: 102,
      type: POST_TYPE.QUESTION,
      creator: XIAOLIN,
      title: '猫咪换粮要几天？',
      likes: 9,
      views: 214,
      ago: 30 * HOUR,
      content: '旧粮还剩半袋。听说一下子换会拉肚子，大家是怎么换的？',
    }),
    createPost({
      id: 103,
      type: POST_TYPE.QUESTION,
      creator: PERSON.小满,
      title: '新缸要养水多久才能放鱼？',
      likes: 21,
      views: 430,
      ago: 2 * HOUR,
      content: '',
    }),
  ].sort((a, b) => a.createTime - b.createTime)

/**
 * The last element is the text of the answer. All others are numbers, so the compiler can't notice
 * when two of them are swapped, for example likes and dislikes.
 */
type SampleAnswer = [
  id: number,
  questionId: number,
  creator: number,
  ago: number,
  likes: number,
  dislikes: number,
  string,
]

/**
 * An answer must be younger than its question. Question 101 is four days old, so answer 202, with
 * an age of `4 * DAY - HOUR`, was written one hour after it. Answer 202 must also keep belonging
 * to question 101, which names it as `bestAnswerId`. Question 103 has no answers, so the samples
 * include an unanswered question.
 */
const ANSWERS: SampleAnswer[] = [
  [201, 101, PERSON.小满, 3 * DAY, 17, 0, '顺便测一下氨氮，新缸很容易超标。'],
  [
    202,
    101,
    PERSON.周医生,
    4 * DAY - HOUR,
    85,
    1,
    '多半是热的。它喜欢 16 到 20℃，外鳃前卷就是不舒服。今天先换四分之一的水，让水温慢慢降下来，一天别超过 2℃；停喂一天，再用镊子夹半条蚯蚓逗它。',
  ],
  [203, 101, PERSON.汤圆, 5 * HOUR, 42, 0, '降到 18℃，今早吃了两条红虫！谢谢大家。'],
  [
    211,
    102,
    PERSON.周医生,
    28 * HOUR,
    23,
    0,
    '七天。头两天新粮占四分之一，再两天一半，再两天四分之三，第七天全换。中间软便就停在那一步，多等两天。',
  ],
  [212, 102, FRIEND, 25 * HOUR, 6, 0, '我家的直接换也没事，但它什么都吃，包括我的拖鞋。'],
  [213, 102, COLLECTOR, 20 * HOUR, 3, 2, '旧粮封好口，半袋正好用来混。'],
]

/**
 * Reads the clock when it is called, not when the module is loaded. The list above is grouped by
 * question, and sorting mixes the groups by time: the result is 202, 201, 211, 212, 213, 203.
 * Likes and dislikes are starting numbers; `toAnswerRecord()` adds the dislikes that users give
 * later to the saved ones.
 */
export const createSampleAnswers = (): Answer[] =>
  ANSWERS.map(([id, questionId, creator, ago, likes, dislikes, content]) => ({
    id,
    questionId,
    creator,
    createTime: Date.now() - ago,
    likes,
    dislikes,
    content,
  })).sort((a, b) => a.createTime - b.createTime)

/** A comment or a reply. `toUserId` is only set for a reply to another reply. */
type SampleComment = [creator: number, ago: number, likes: number, content: string, toUserId?: number]

/**
 * The comment gets `firstId`, and its replies get the numbers after it. The first thread has seven
 * replies and uses 1001 to 1008. As the next one starts at 1011, it has room for nine; a tenth
 * would get an id that is already taken. Ids must also differ from those of posts and answers,
 * because a like is saved with the id of its target but not with its kind. Posts use 1 to 103
 * here, answers 201 to 213, and comments start at 1001.
 */
const COMMENT_THREADS: [postId: number, firstId: number, comment: SampleComment, replies?: SampleComment[]][] = [
  [
    21,
    1001,
    [PERSON.青苔, 2 * HOUR, 35, '右边红色那丛是什么草？我家的一到冬天就掉叶。'],
    [
      [PERSON.阿树, 110 * MINUTE, 9, '红蝴蝶。先看水温，低于 22℃ 它就闹脾气。'],
      [PERSON.青苔, 100 * MINUTE, 2, '难怪，我那缸冬天只有 19℃。', PERSON.阿树],
      [PERSON.老顾, 95 * MINUTE, 6, '加热棒别省，定在 24℃，早晚差别不超过一度。', PERSON.青苔],
      [PERSON.小满, 80 * MINUTE, 0, '红蝴蝶要打二氧化碳吗？', PERSON.阿树],
      [PERSON.阿树, 76 * MINUTE, 4, '要，一秒一泡。不打也能活，就是不红。', PERSON.小满],
      [PERSON.小满, 70 * MINUTE, 1, '记下了，谢谢！', PERSON.阿树],
      [PERSON.青苔, 30 * MINUTE, 3, '回来报告：加热棒买了，明天到。', PERSON.老顾],
    ],
  ],
  [21, 1011, [PERSON.老顾, 40 * MINUTE, 21, '这时候最容易手痒去翻沙，忍住。']],
  [
    21,
    1021,
    [FRIEND, 2.5 * HOUR, 12, '并排游那一圈有视频吗！'],
    [[PERSON.阿树, 2.4 * HOUR, 5, '手机在充电……下次一定。']],
  ],
  [21, 1031, [XIAOLIN, 2.2 * HOUR, 8, '每天七小时的灯，是定时的还是手动开？我家那盏总是忘关。']],
  [21, 1041, [COLLECTOR, 100 * MINUTE, 7, '第三张怎么混进去一只猫。']],
  [21, 1051, [PERSON.汤圆, 90 * MINUTE, 4, '水草这么密，虾会不会找不到？']],
  [21, 1061, [PERSON.小满, 85 * MINUTE, 3, '请问底下铺的是水草泥吗，铺了多厚？']],
  [21, 1071, [PERSON.植物社, 75 * MINUTE, 6, '水下的植物和盆里的一样：光给够，别的都好说。']],
  [21, 1081, [PERSON.周医生, 60 * MINUTE, 9, '换水三分之一很稳。新手常犯的错是一次全换，鱼受不了。']],
  [21, 1091, [FRIEND, 50 * MINUTE, 1, '看完想开缸，家里猫不同意。']],
  [21, 1101, [PERSON.青苔, 20 * MINUTE, 2, '第二张可以当壁纸。']],
  [21, 1111, [PERSON.小满, 6 * MINUTE, 0, '新缸第三天，来这里找动力。']],
  [1, 1201, [PERSON.老顾, 14 * DAY, 18, '白浊不是坏事，是菌在安家。你忍住了，就赢了一半。']],
  [
    7,
    1211,
    [PERSON.汤圆, 8 * DAY, 66, '流动的水真的管用，买了饮水机以后它一天去六次。'],
    [[XIAOLIN, 8 * DAY - HOUR, 7, '我家的只喜欢看，不喝。']],
  ],
  [7, 1221, [PERSON.周医生, 7 * DAY, 140, '补充一句：公猫尿不出来是急诊，别等到明天。']],
  [
    22,
    1231,
    [XIAOLIN, 40 * HOUR, 15, '手指插两节这个办法，救了我家龟背竹。'],
    [[PERSON.植物社, 39 * HOUR, 3, '也救了你家地板。']],
  ],
  [22, 1241, [COLLECTOR, 30 * HOUR, 6, '北方有暖气的，加湿器放在两盆中间，一举两得。']],
  [24, 1251, [FRIEND, 25 * HOUR, 4, '椅子是它的，你只是暂住。']],
]

/**
 * Turns each thread into a flat list of rows. Index 0 is the comment itself and has no `threadId`;
 * the replies point to it. In the thread that starts at 1211, the comment gets id 1211, and its
 * reply gets id 1212 and `threadId` 1211. Sorting mixes the threads by time, but a reply still
 * comes after its comment, because its age is smaller. New samples must keep to that.
 */
export const createSampleComments = (): Comment[] =>
  COMMENT_THREADS.flatMap(([postId, firstId, comment, replies = []]) =>
    [comment, ...replies].map(([creator, ago, likes, content, toUserId], index) => ({
      id: firstId + index,
      postId,
      threadId: index ? firstId : undefined,
      toUserId,
      creator,
      createTime: Date.now() - ago,
      likes,
      content,
    })),
  ).sort((a, b) => a.createTime - b.createTime)
