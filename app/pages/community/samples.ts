import type { PostView } from '../../data/community/post-view'

/** A sample post. It is shown if a link contains no post, or if the post could not be loaded. */
export const SAMPLE_POST: PostView = {
  id: 'default_1',
  authorId: 0,
  author: '毛孩子日记',
  avatar: '/static/cat/1.jpg',
  title: '分享今天的美好时光',
  content: '阳光正好，它在窗边睡了一下午。这样的日子，多少都不嫌多。',
  pictures: ['/static/cat/1.png', '/static/cat/2.png'],
  cover: '',
  time: '2小时前',
  place: '杭州 · 西湖',
  tags: ['生活', '分享', '美好时光'],
  views: 0,
  likes: 328,
  comments: 45,
  favourites: 156,
  isLiked: false,
  isFavourite: false,
  isFollowed: false,
}
