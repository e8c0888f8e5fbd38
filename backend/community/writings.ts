import type { FastifyRequest } from 'fastify'
import { pageOfPost, type POST_TYPE } from '../../app/data/general/codes'
import { refuse, GONE } from '../core/area'
import { tokenOf } from '../core/door'
import { defineTable, type Id, type Store, type Table } from '../core/store'
import { ACCOUNTS } from '../users/accounts'
import { countWriting } from '../users/writing-limit'
import { marksOf } from './marks'
import { sampleAnswers, sampleComments, samplePosts } from './sample-posts'

/** What users write for each other. */
interface Writing {
  /** One row of numbers serves posts, comments and answers, so a report or a like needs no more than the id. */
  id: number
  creator: number
  content: string
  createTime: number
  /** What sample content starts with; what users add stands in the marks. */
  likes: number
}

export interface Post extends Writing {
  type: (typeof POST_TYPE)[keyof typeof POST_TYPE]
  title: string
  /** JSON text of a list of {type, url}, or empty. */
  media: string
  coverImage?: string
  address?: string
  tags?: string[]
  categoryPath?: string
  favourites: number
  views: number
  /** Of a question that is solved. */
  bestAnswerId?: number
}

export interface Comment extends Writing {
  postId: number
  /** Of a reply: the comment that it stands under. */
  threadId?: number
  /** Of a reply to another reply. */
  toUserId?: number
}

export interface Answer extends Writing {
  questionId: number
  dislikes: number
}

const POSTS = defineTable<Post>('posts', samplePosts, {
  // The first version had sample posts alone, and kept less of them.
  upgrade: (saved) => (saved.type ? saved : samplePosts().find(({ id }) => id === saved.id)!),
})
const COMMENTS = defineTable<Comment>('comments', sampleComments)
const ANSWERS = defineTable<Answer>('answers', sampleAnswers)

/** Who reads, if they are signed in. A token that has ended is refused: the app renews it and asks again. */
export const readerOf = (request: FastifyRequest) => (tokenOf(request) ? request.user : undefined)

let lastId = 0

export function writingsOf(store: Store) {
  const posts = store.open(POSTS)
  const comments = store.open(COMMENTS)
  const answers = store.open(ANSWERS)
  const accounts = store.open(ACCOUNTS)
  const marks = marksOf(store)

  function remove(from: Table<Post> | Table<Comment> | Table<Answer>, id: Id) {
    // What somebody else has removed meanwhile, or an id of another kind, takes nothing along.
    if (from.remove(id)) marks.forget(id)
  }

  return {
    posts,
    comments,
    answers,

    /** For whatever is written now. */
    newWriting(creator: number, content: string): Writing {
      countWriting(store, creator, content)
      lastId = Math.max(lastId + 1, Date.now())
      return { id: lastId, creator, content, createTime: Date.now(), likes: 0 }
    },

    /** Where the app shows a post, or what was said to it. */
    pageOf({ id, postId, questionId }: Pick<Writing, 'id'> & { postId?: number; questionId?: number }) {
      return pageOfPost(posts.get(postId ?? questionId ?? id)!)
    },

    post: (id: Id) => posts.get(id) ?? refuse(GONE, '内容不存在或已被删除'),

    /** The user as community records show them. */
    person(id: Id) {
      const account = accounts.get(id)
      return {
        id: Number(id),
        username: account?.nickname,
        headerUrl: account?.avatar,
        description: account?.signature,
      }
    },

    likesOf: ({ id, likes }: Writing) => likes + marks.count('like', id),
    favouritesOf: ({ id, favourites }: Post) => favourites + marks.count('favourite', id),
    viewsOf: ({ id, views }: Post) => views + marks.count('view', id),

    removeAnswer(id: Id) {
      const answer = answers.get(id)
      if (!answer) return
      remove(answers, id)
      if (posts.get(answer.questionId)?.bestAnswerId === answer.id)
        posts.update(answer.questionId, { bestAnswerId: undefined })
    },

    /** A comment takes the replies to it along. */
    removeComment(id: Id) {
      for (const reply of comments.where('threadId', id)) remove(comments, reply.id)
      remove(comments, id)
    },

    /** A post takes along what was said to it. */
    removePost(id: Id) {
      for (const comment of comments.where('postId', id)) remove(comments, comment.id)
      for (const answer of answers.where('questionId', id)) remove(answers, answer.id)
      remove(posts, id)
    },
  }
}
