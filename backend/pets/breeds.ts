import { CATEGORY } from '../../app/data/general/codes'

/**
 * The names of all breeds by category, with one breed in each line: name | pinyin | English name | other names. Other
 * facts are in the guides. Add new breeds at the end, because the id of a breed depends on its position.
 */
const BREED_NAMES: Record<number, string> = {
  [CATEGORY.FISH]: `
神仙鱼 | shen xian yu | Angelfish | 燕鱼
孔雀鱼 | kong que yu | Guppy | 彩虹鱼
红绿灯鱼 | hong lv deng yu | Neon Tetra | 霓虹灯鱼
斗鱼 | dou yu | Betta | 泰国斗鱼
蓝曼龙 | lan man long | Blue Gourami | 蓝三星
小丑鱼 | xiao chou yu | Clownfish | 海葵鱼
鹦鹉鱼 | ying wu yu | Blood Parrot | 血鹦鹉
七彩神仙 | qi cai shen xian | Discus | 铁饼鱼
宝莲灯 | bao lian deng | Cardinal Tetra | 日光灯鱼
米老鼠鱼 | mi lao shu yu | Mickey Mouse Platy | 米奇鱼、新月鱼
金鱼 | jin yu | Goldfish
锦鲤 | jin li | Koi
鼠鱼 | shu yu | Corydoras | 清道夫小鼠
`,
  [CATEGORY.SHRIMPS]: `
樱花虾 | ying hua xia | Cherry Shrimp
水晶虾 | shui jing xia | Crystal Shrimp
黑壳虾 | hei ke xia | Black Shrimp
大和藻虾 | da he zao xia | Amano Shrimp
斑马螺 | ban ma luo | Zebra Snail | 斑马蜗牛
`,
  [CATEGORY.TURTLES]: `
中华草龟 | zhong hua cao gui | Chinese Pond Turtle | 乌龟
黄缘闭壳龟 | huang yuan bi ke gui | Yellow-margined Box Turtle | 夹板龟
麝香龟 | she xiang gui | Musk Turtle | 蛋龟
地图龟 | di tu gui | Map Turtle
赫曼陆龟 | he man lu gui | Hermann's Tortoise
`,
  [CATEGORY.LIZARDS]: `
豹纹守宫 | bao wen shou gong | Leopard Gecko | 豹纹睑虎
睫角守宫 | jie jiao shou gong | Crested Gecko | 睫毛守宫
鬃狮蜥 | zong shi xi | Bearded Dragon | 胡须龙
绿鬣蜥 | lv lie xi | Green Iguana
蓝舌石龙子 | lan she shi long zi | Blue-tongued Skink | 蓝舌蜥
`,
  [CATEGORY.CATS]: `
中华田园猫 | zhong hua tian yuan mao | Chinese Domestic Cat | 土猫、橘猫
英国短毛猫 | ying guo duan mao mao | British Shorthair | 英短、蓝猫
美国短毛猫 | mei guo duan mao mao | American Shorthair | 美短
布偶猫 | bu ou mao | Ragdoll | 布拉多尔猫
暹罗猫 | xian luo mao | Siamese
缅因猫 | mian yin mao | Maine Coon | 缅因库恩猫
金渐层 | jin jian ceng | Golden British Shorthair | 英短金渐层
银渐层 | yin jian ceng | Silver British Shorthair | 英短银渐层
无毛猫 | wu mao mao | Sphynx | 斯芬克斯猫
挪威森林猫 | nuo wei sen lin mao | Norwegian Forest Cat
狸花猫 | li hua mao | Dragon Li | 狸猫
`,
  [CATEGORY.DOGS]: `
中华田园犬 | zhong hua tian yuan quan | Chinese Rural Dog | 土狗、大黄
柴犬 | chai quan | Shiba Inu
柯基 | ke ji | Corgi | 威尔士柯基犬
贵宾犬 | gui bin quan | Poodle | 泰迪
金毛寻回犬 | jin mao xun hui quan | Golden Retriever | 金毛
拉布拉多 | la bu la duo | Labrador Retriever | 拉布拉多寻回犬
边境牧羊犬 | bian jing mu yang quan | Border Collie | 边牧
萨摩耶 | sa mo ye | Samoyed | 微笑天使
哈士奇 | ha shi qi | Siberian Husky | 二哈、西伯利亚雪橇犬
比熊 | bi xiong | Bichon Frise
法国斗牛犬 | fa guo dou niu quan | French Bulldog | 法斗
博美犬 | bo mei quan | Pomeranian
约克夏梗 | yue ke xia geng | Yorkshire Terrier | 约克夏
雪纳瑞 | xue na rui | Schnauzer
吉娃娃 | ji wa wa | Chihuahua
西施犬 | xi shi quan | Shih Tzu
巴哥犬 | ba ge quan | Pug | 八哥犬
松狮 | song shi | Chow Chow
德国牧羊犬 | de guo mu yang quan | German Shepherd | 德牧、黑背
阿拉斯加雪橇犬 | a la si jia xue qiao quan | Alaskan Malamute | 阿拉斯加
腊肠犬 | la chang quan | Dachshund
比格犬 | bi ge quan | Beagle | 米格鲁
马尔济斯犬 | ma er ji si quan | Maltese
秋田犬 | qiu tian quan | Akita
蝴蝶犬 | hu die quan | Papillon
喜乐蒂牧羊犬 | xi le di mu yang quan | Shetland Sheepdog | 喜乐蒂
西高地白梗 | xi gao di bai geng | West Highland White Terrier | 西高地
大麦町犬 | da mai ting quan | Dalmatian | 斑点狗
杜宾犬 | du bin quan | Dobermann
英国斗牛犬 | ying guo dou niu quan | English Bulldog | 英斗
伯恩山犬 | bo en shan quan | Bernese Mountain Dog
阿富汗猎犬 | a fu han lie quan | Afghan Hound
艾尔谷梗 | ai er gu geng | Airedale Terrier
爱尔兰猎狼犬 | ai er lan lie lang quan | Irish Wolfhound
爱尔兰雪达犬 | ai er lan xue da quan | Irish Setter
澳大利亚牧羊犬 | ao da li ya mu yang quan | Australian Shepherd | 澳牧
澳大利亚牧牛犬 | ao da li ya mu niu quan | Australian Cattle Dog
巴吉度猎犬 | ba ji du lie quan | Basset Hound
巴仙吉犬 | ba xian ji quan | Basenji | 不叫犬
比利时牧羊犬 | bi li shi mu yang quan | Belgian Shepherd
比利时马林诺斯犬 | bi li shi ma lin nuo si quan | Malinois | 马犬
波尔多犬 | bo er duo quan | Dogue de Bordeaux
波利犬 | bo li quan | Puli
波士顿梗 | bo shi dun geng | Boston Terrier
伯瑞犬 | bo rui quan | Briard
不列塔尼犬 | bu lie ta ni quan | Brittany
藏獒 | cang ao | Tibetan Mastiff
藏狮犬 | cang shi quan | Tibetan Terrier
查理王猎犬 | cha li wang lie quan | Cavalier King Charles Spaniel
川东犬 | chuan dong quan | Chuandong Hound
大白熊犬 | da bai xiong quan | Great Pyrenees
大丹犬 | da dan quan | Great Dane
德国宾莎犬 | de guo bin sha quan | German Pinscher
德国短毛指示犬 | de guo duan mao zhi shi quan | German Shorthaired Pointer
杜高犬 | du gao quan | Dogo Argentino
俄罗斯猎狼犬 | e luo si lie lang quan | Borzoi | 苏俄猎狼犬
恩特布赫山地犬 | en te bu he shan di quan | Entlebucher
法老王猎犬 | fa lao wang lie quan | Pharaoh Hound
佛兰德牧牛犬 | fo lan de mu niu quan | Bouvier des Flandres
冠毛犬 | guan mao quan | Chinese Crested | 中国冠毛犬
古代牧羊犬 | gu dai mu yang quan | Old English Sheepdog | 古牧
贵州下司犬 | gui zhou xia si quan | Xiasi Dog
惠比特犬 | hui bi te quan | Whippet
湖畔梗 | hu pan geng | Lakeland Terrier
迦南犬 | jia nan quan | Canaan Dog
捷克梗 | jie ke geng | Cesky Terrier
京巴犬 | jing ba quan | Pekingese | 北京犬
卷毛寻回犬 | juan mao xun hui quan | Curly-coated Retriever
卡斯罗犬 | ka si luo quan | Cane Corso
凯恩梗 | kai en geng | Cairn Terrier
可卡犬 | ke ka quan | Cocker Spaniel
可蒙犬 | ke meng quan | Komondor | 拖把狗
库瓦兹犬 | ku wa zi quan | Kuvasz
昆明犬 | kun ming quan | Kunming Dog | 昆明狼犬
拉萨犬 | la sa quan | Lhasa Apso
兰波格犬 | lan bo ge quan | Leonberger
罗得西亚背脊犬 | luo de xi ya bei ji quan | Rhodesian Ridgeback
罗威纳犬 | luo wei na quan | Rottweiler
曼彻斯特梗 | man che si te geng | Manchester Terrier
迷你杜宾犬 | mi ni du bin quan | Miniature Pinscher | 小鹿犬
牛头梗 | niu tou geng | Bull Terrier
纽芬兰犬 | niu fen lan quan | Newfoundland
挪威猎鹿犬 | nuo wei lie lu quan | Norwegian Elkhound
诺福克梗 | nuo fu ke geng | Norfolk Terrier
诺维茨梗 | nuo wei ci geng | Norwich Terrier
葡萄牙水犬 | pu tao ya shui quan | Portuguese Water Dog
蒲美尔犬 | pu mei er quan | Pumi
日本尖嘴犬 | ri ben jian zui quan | Japanese Spitz | 银狐犬
日本狆 | ri ben zhong | Japanese Chin
瑞典柯基犬 | rui dian ke ji quan | Swedish Vallhund
萨路基猎犬 | sa lu ji lie quan | Saluki | 细犬
山东细犬 | shan dong xi quan | Shandong Hound
沙皮犬 | sha pi quan | Shar Pei
圣伯纳犬 | sheng bo na quan | Saint Bernard
史宾格犬 | shi bin ge quan | English Springer Spaniel
丝毛梗 | si mao geng | Silky Terrier
苏格兰牧羊犬 | su ge lan mu yang quan | Rough Collie | 苏牧
苏格兰梗 | su ge lan geng | Scottish Terrier
泰国脊背犬 | tai guo ji bei quan | Thai Ridgeback
田野小猎犬 | tian ye xiao lie quan | Field Spaniel
威尔士梗 | wei er shi geng | Welsh Terrier
威玛猎犬 | wei ma lie quan | Weimaraner
维兹拉犬 | wei zi la quan | Vizsla
西藏猎犬 | xi zang lie quan | Tibetan Spaniel
意大利灵缇 | yi da li ling ti | Italian Greyhound
灵缇犬 | ling ti quan | Greyhound | 格力犬
`,
  [CATEGORY.RABBITS]: `
垂耳兔 | chui er tu | Lop Rabbit
侏儒兔 | zhu ru tu | Netherland Dwarf | 荷兰侏儒兔
狮子兔 | shi zi tu | Lionhead Rabbit
道奇兔 | dao qi tu | Dutch Rabbit | 熊猫兔
安哥拉兔 | an ge la tu | Angora Rabbit
`,
  [CATEGORY.HAMSTERS]: `
金丝熊 | jin si xiong | Syrian Hamster | 叙利亚仓鼠
三线仓鼠 | san xian cang shu | Campbell's Dwarf Hamster
银狐仓鼠 | yin hu cang shu | Winter White Hamster
布丁仓鼠 | bu ding cang shu | Pudding Hamster
罗伯罗夫斯基仓鼠 | luo bo luo fu si ji cang shu | Roborovski Hamster | 老公公鼠
`,
  [CATEGORY.BIRDS]: `
虎皮鹦鹉 | hu pi ying wu | Budgerigar
玄凤鹦鹉 | xuan feng ying wu | Cockatiel | 鸡尾鹦鹉
牡丹鹦鹉 | mu dan ying wu | Lovebird | 爱情鸟
文鸟 | wen niao | Java Sparrow
金丝雀 | jin si que | Canary | 芙蓉鸟
`,
  [CATEGORY.FOLIAGE]: `
发财树 | fa cai shu | Money Tree | 马拉巴栗
绿萝 | lv luo | Pothos | 黄金葛
龟背竹 | gui bei zhu | Monstera
琴叶榕 | qin ye rong | Fiddle-leaf Fig
虎尾兰 | hu wei lan | Snake Plant | 虎皮兰
吊兰 | diao lan | Spider Plant
散尾葵 | san wei kui | Areca Palm
橡皮树 | xiang pi shu | Rubber Plant | 印度榕
文竹 | wen zhu | Asparagus Fern
合果芋 | he guo yu | Arrowhead Vine
铜钱草 | tong qian cao | Pennywort
幸福树 | xing fu shu | China Doll | 菜豆树
鸭脚木 | ya jiao mu | Umbrella Tree | 鸭掌木、鹅掌柴
富贵竹 | fu gui zhu | Lucky Bamboo | 转运竹
春羽 | chun yu | Tree Philodendron
`,
  [CATEGORY.SUCCULENTS]: `
金琥 | jin hu | Golden Barrel Cactus
熊童子 | xiong tong zi | Bear's Paw
玉露 | yu lu | Haworthia
生石花 | sheng shi hua | Lithops | 屁股花
桃蛋 | tao dan | Moonstones
虹之玉 | hong zhi yu | Jelly Bean Plant
多肉拼盘 | duo rou pin pan | Succulent Bowl
仙人掌 | xian ren zhang | Prickly Pear
芦荟 | lu hui | Aloe Vera
玉树 | yu shu | Jade Plant | 燕子掌
景天 | jing tian | Stonecrop
石莲花 | shi lian hua | Echeveria
金钱树 | jin qian shu | ZZ Plant | 雪铁芋
厚脸皮 | hou lian pi | Graptopetalum | 胧月
虎刺梅 | hu ci mei | Crown of Thorns | 铁海棠
仙人球 | xian ren qiu | Ball Cactus
蟹爪兰 | xie zhua lan | Christmas Cactus
`,
  [CATEGORY.FLOWERS]: `
月季 | yue ji | China Rose | 玫瑰
向日葵 | xiang ri kui | Sunflower
郁金香 | yu jin xiang | Tulip
风信子 | feng xin zi | Hyacinth
朱槿 | zhu jin | Hibiscus | 扶桑
绣球 | xiu qiu | Hydrangea | 无尽夏、八仙花
茉莉 | mo li | Jasmine
栀子 | zhi zi | Gardenia
蝴蝶兰 | hu die lan | Moth Orchid
茉莉花 | mo li hua | Arabian Jasmine
栀子花 | zhi zi hua | Cape Jasmine
君子兰 | jun zi lan | Clivia
杜鹃花 | du juan hua | Azalea | 映山红
长寿花 | chang shou hua | Kalanchoe
天竺葵 | tian zhu kui | Geranium
三角梅 | san jiao mei | Bougainvillea | 叶子花
非洲紫罗兰 | fei zhou zi luo lan | African Violet
仙客来 | xian ke lai | Cyclamen
四季海棠 | si ji hai tang | Wax Begonia
`,
  [CATEGORY.SHADE_PLANTS]: `
一叶兰 | yi ye lan | Cast Iron Plant | 蜘蛛抱蛋
万年青 | wan nian qing | Dieffenbachia
铁线蕨 | tie xian jue | Maidenhair Fern
文竹 | wen zhu | Asparagus Fern
白掌 | bai zhang | Peace Lily | 一帆风顺
红掌 | hong zhang | Flamingo Flower | 安祖花、火鹤花
波士顿蕨 | bo shi dun jue | Boston Fern
孔雀竹芋 | kong que zhu yu | Peacock Plant
袖珍椰子 | xiu zhen ye zi | Parlor Palm
合果芋 | he guo yu | Arrowhead Vine
常春藤 | chang chun teng | Ivy
豆瓣绿 | dou ban lv | Peperomia
`,
  [CATEGORY.HERBS]: `
薄荷 | bo he | Mint
迷迭香 | mi die xiang | Rosemary
薰衣草 | xun yi cao | Lavender
香茅 | xiang mao | Lemongrass
驱蚊草 | qu wen cao | Citronella
柠檬草 | ning meng cao | Lemon Grass
九层塔 | jiu ceng ta | Thai Basil
紫苏 | zi su | Perilla
猫薄荷 | mao bo he | Catnip
罗勒 | luo le | Basil
艾草 | ai cao | Mugwort
夜来香 | ye lai xiang | Tuberose | 晚香玉
`,
  [CATEGORY.WATER_PLANTS]: `
荷花 | he hua | Lotus
睡莲 | shui lian | Water Lily
水葫芦 | shui hu lu | Water Hyacinth | 凤眼莲
水仙 | shui xian | Narcissus
铜钱草 | tong qian cao | Pennywort
碗莲 | wan lian | Bowl Lotus
菖蒲 | chang pu | Sweet Flag
香蒲 | xiang pu | Cattail
浮萍 | fu ping | Duckweed
水竹 | shui zhu | Umbrella Sedge
再力花 | zai li hua | Thalia
千屈菜 | qian qu cai | Loosestrife
`,
}

/**
 * Returns the id of a breed. From the 100th breed of a category, ids are longer, because they would otherwise be the
 * same as those of the next category.
 */
const buildBreedId = (category: number, position: number) =>
  (position < 100 ? category * 100 : category * 10_000) + position

export const BREEDS = Object.entries(BREED_NAMES).flatMap(([key, lines]) =>
  lines
    .trim()
    .split('\n')
    .map((line, index) => {
      const category = Number(key)
      const [name, pinyin, enName, alias] = line.split(' | ') as [string, string, string, string?]
      return { id: buildBreedId(category, index + 1), category, name, pinyin, enName, alias }
    }),
)

/** Returns the path of a breed's portrait. */
export const buildPortraitPath = (enName: string) => `sample/breed/${enName.toLowerCase().replace(/[^a-z]+/g, '-')}.png`

/** Returns the path of the wide picture above a breed's guide. It shows the breed in a typical home. */
export const buildGuideCoverPath = (enName: string) => buildPortraitPath(enName).replace(/breed(.*)png$/, 'guide$1jpg')
