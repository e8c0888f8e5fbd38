import { settings } from '../../settings'

/** The numbers of likes, collections and comments of a video, and whether this user has liked or collected it. */
export interface Reactions {
  isLiked: boolean
  isCollected: boolean
  likeCount: number
  collectCount: number
  commentCount: number
}

export interface ShortVideo extends Reactions {
  id: number
  url: string
  title: string
  description: string
  authorName: string
  authorAvatar: string
  isFollowing: boolean
}

export interface RecommendedVideo {
  id: number
  title: string
  author: string
  cover: string
  /** Minutes and seconds, such as "3:25". */
  duration: string
  views: number
  /** Local time, such as "2024-08-25 14:30". */
  publishTime: string
}

const buildVideoUrl = (name: string) => `${settings.sampleClips}/${name}.mp4`
const buildPictureUrl = (path: string) => `${settings.serviceHost}/static/sample/${path}`

export const SAMPLE_VIDEO_URL = buildVideoUrl('tank')

export const createShortVideos = (): ShortVideo[] => [
  {
    id: 1,
    url: buildVideoUrl('fish'),
    title: '河豚巡缸日记',
    description: '每天早上开灯，它都要先绕缸一圈 🐡',
    authorName: '阿满的水族角',
    authorAvatar: buildPictureUrl('person/man-beard.png'),
    isLiked: false,
    isCollected: true,
    isFollowing: false,
    likeCount: 2318,
    collectCount: 640,
    commentCount: 128,
  },
  {
    id: 2,
    url: buildVideoUrl('cat'),
    title: '年糕和毛线球',
    description: '毛线球滚到哪，它就守到哪 🧶',
    authorName: '小林',
    authorAvatar: buildPictureUrl('person/woman-curly-hair.png'),
    isLiked: true,
    isCollected: false,
    isFollowing: true,
    likeCount: 9876,
    collectCount: 1520,
    commentCount: 734,
  },
  {
    id: 3,
    url: buildVideoUrl('hamster'),
    title: '花卷的加餐时间',
    description: '听到零食袋的声音，从窝里一路小跑 🐹',
    authorName: '周周',
    authorAvatar: buildPictureUrl('person/girl.png'),
    isLiked: false,
    isCollected: false,
    isFollowing: false,
    likeCount: 856,
    collectCount: 203,
    commentCount: 67,
  },
  {
    id: 4,
    url: buildVideoUrl('sunflower'),
    title: '阳台向日葵第 58 天',
    description: '从一粒种子到开花，终于等到了 🌻',
    authorName: '园丁老陈',
    authorAvatar: buildPictureUrl('person/gardener.png'),
    isLiked: true,
    isCollected: true,
    isFollowing: false,
    likeCount: 4502,
    collectCount: 1188,
    commentCount: 316,
  },
]

export const recommendedVideos: RecommendedVideo[] = [
  {
    id: 1,
    title: '新手养鱼第一个月，这五件事别着急做',
    author: '阿满的水族角',
    cover: buildPictureUrl('photo/fish-in-the-morning.jpg'),
    duration: '3:25',
    views: 23156,
    publishTime: '2024-08-25 14:30',
  },
  {
    id: 2,
    title: '自动喂食器怎么设置份量？按体重算给你看，换粮期也不用担心',
    author: '小林',
    cover: buildPictureUrl('product/feeder.jpg'),
    duration: '5:08',
    views: 8420,
    publishTime: '2024-08-24 09:12',
  },
  {
    id: 3,
    title: '猫咪爬架摆在哪里最受欢迎',
    author: '年糕的铲屎官',
    cover: buildPictureUrl('photo/cat-on-the-tower.jpg'),
    duration: '2:46',
    views: 15730,
    publishTime: '2024-08-23 20:05',
  },
  {
    id: 4,
    title: '阳台花草度夏：浇水、遮阴和通风',
    author: '园丁老陈',
    cover: buildPictureUrl('photo/balcony-in-bloom.jpg'),
    duration: '4:17',
    views: 962,
    publishTime: '2024-08-22 18:45',
  },
  {
    id: 5,
    title: '给守宫换环境，三天观察记录',
    author: '雨林缸日常',
    cover: buildPictureUrl('photo/lizard-basking.jpg'),
    duration: '6:31',
    views: 3287,
    publishTime: '2024-08-20 11:00',
  },
]
