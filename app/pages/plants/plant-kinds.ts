/** The most common house plants, twelve for each type. The types are categories of the backend. */
export const PLANT_KINDS = [
  {
    label: '观叶植物',
    picture: '/static/plant/herb.png',
    breeds: '绿萝 吊兰 发财树 橡皮树 龟背竹 琴叶榕 散尾葵 幸福树 鸭脚木 虎尾兰 富贵竹 春羽',
  },
  {
    label: '观花植物',
    picture: '/static/plant/hibiscus.png',
    breeds: '月季 茉莉花 栀子花 蝴蝶兰 君子兰 杜鹃花 长寿花 天竺葵 三角梅 非洲紫罗兰 仙客来 四季海棠',
  },
  {
    label: '多肉植物',
    picture: '/static/plant/cactus.png',
    breeds: '多肉拼盘 仙人掌 芦荟 玉树 景天 石莲花 金钱树 厚脸皮 虎刺梅 生石花 仙人球 蟹爪兰',
  },
  {
    label: '耐阴植物',
    picture: '/static/plant/seedling.png',
    breeds: '一叶兰 万年青 铁线蕨 文竹 白掌 红掌 波士顿蕨 孔雀竹芋 袖珍椰子 合果芋 常春藤 豆瓣绿',
  },
  {
    label: '驱蚊植物',
    picture: '/static/plant/sheaf-of-rice.png',
    breeds: '薄荷 迷迭香 薰衣草 香茅 驱蚊草 柠檬草 九层塔 紫苏 猫薄荷 罗勒 艾草 夜来香',
  },
  {
    label: '水生植物',
    picture: '/static/plant/lotus.png',
    breeds: '荷花 睡莲 水葫芦 水仙 铜钱草 碗莲 菖蒲 香蒲 浮萍 水竹 再力花 千屈菜',
  },
].map((kind) => ({ ...kind, breeds: kind.breeds.split(' ') }))

/** Properties of a plant that the user can select when adding it. */
export const FEATURES = ['净化空气', '好养活', '喜阳光', '耐阴', '喜湿润', '耐干旱', '驱虫', '观赏性强']
