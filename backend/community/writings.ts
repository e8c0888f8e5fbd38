import type { FastifyRequest } from 'fastify'
import { buildPostPath, type POST_TYPE } from '../../app/data/general/codes'
import { refuse, GONE } from '../core/routes'
import { readAccessToken } from '../core/request-limits'
import { defineTable, type Id, type Store, type Table } from '../core/store'
import { ACCOUNTS } from '../users/accounts'
import { enforceWritingLimit } from '../users/writing-limit'
import { createMarkAccess } from './marks'
import { createSampleAnswers, createSampleComments, createSamplePosts } from './sample-posts'

/** Fields that posts, comments and answers have in common. */
interface Writing {
  /** A post, a comment and an answer never have the same id. So a like or a report needs only the id. */
  id: number
  creator: number
  content: string
  createTime: number
  /** Likes that sample content has from the beginning. Likes of users are stored as marks. */
  likes: number
}

export interface Post extends Writing {
  type: (typeof POST_TYPE)[keyof typeof POST_TYPE]
  title: string
  /** JSON text of a list of `{ type, url }`, or an empty text. */
  media: string
  coverImage?: string
  address?: string
  tags?: string[]
  categoryPath?: string
  favourites: number
  views: number
  /** Id of the accepted answer, if this is a question. */
  bestAnswerId?: number
}

export interface Comment extends Writing {
  postId: number
  /** Id of the comment to which this reply belongs. Only for replies. */
  threadId?: number
  /** Id of the user whom this reply answers. Only for a reply to another reply. */
  toUserId?: number
}

export interface Answer extends Writing {
  questionId: number
  dislikes: number
}

const POSTS = defineTable<Post>('posts', createSamplePosts, {
  // The first version saved only the sample posts, with fewer fields.
  upgradeSavedRecord: (saved) => (saved.type ? saved : createSamplePosts().find(({ id }) => id === saved.id)!),
})
const COMMENTS = defineTable<Comment>('comments', createSampleComments)
const ANSWERS = defineTable<Answer>('answers', createSampleAnswers)

/**
 * Returns the signed-in user, or undefined for a guest. An expired token gets a 401, so that the app renews it and
 * repeats the request.
 */
export const findSignedInUser = (request: FastifyRequest) => (readAccessToken(request) ? request.user : undefined)

let lastId = 0

/** Returns the tables of posts, comments and answers, and functions that work on them. */
export function createWritingAccess(store: Store) {
  const posts = store.open(POSTS)
  const comments = store.open(COMMENTS)
  const answers = store.open(ANSWERS)
  const accounts = store.open(ACCOUNTS)
  const marks = createMarkAccess(store)

  function removeRecordWithMarks(table: Table<Post> | Table<Comment> | Table<Answer>, id: Id) {
    // Keeps the marks if there was no such record, because the id may belong to a record of another type.
    if (table.remove(id)) marks.removeReceivedMarks(id)
  }

  return {
    posts,
    comments,
    answers,

    /** Creates the common fields of a new post, comment or answer. Refuses if the user has written too much today. */
    createWriting(creator: number, content: string): Writing {
      enforceWritingLimit(store, creator, content)
      lastId = Math.max(lastId + 1, Date.now())
      return { id: lastId, creator, content, createTime: Date.now(), likes: 0 }
    },

    /** Returns the path of the app page that shows a post, comment or answer. */
    buildPagePath({ id, postId, questionId }: Pick<Writing, 'id'> & { postId?: number; questionId?: number }) {
      return buildPostPath(posts.get(postId ?? questionId ?? id)!)
    },

    requirePost: (id: Id) => posts.get(id) ?? refuse(GONE, '内容不存在或已被删除'),

    /** Returns the fields of a user that community records contain. */
    getAuthor(id: Id) {
      const account = accounts.get(id)
      return {
        id: Number(id),
        username: account?.nickname,
        headerUrl: account?.avatar,
        description: account?.signature,
      }
    },

    countLikes: ({ id, likes }: Writing) => likes + marks.countMarks('like', id),
    countFavourites: ({ id, favourites }: Post) => favourites + marks.countMarks('favourite', id),
    countViews: ({ id, views }: Post) => views + marks.countMarks('view', id),

    removeAnswer(id: Id) {
      const answer = answers.get(id)
      if (!answer) return
      removeRecordWithMarks(answers, id)
      if (posts.get(answer.questionId)?.bestAnswerId === answer.id)
        posts.update(answer.questionId, { bestAnswerId: undefined })
    },

    /** Removes a comment and all replies to it. */
    removeComment(id: Id) {
      for (const reply of comments.where('threadId', id)) removeRecordWithMarks(comments, reply.id)
      removeRecordWithMarks(comments, id)
    },

    /** Removes a post with its comments, or a question with its answers. */
    removePost(id: Id) {
      for (const comment of comments.where('postId', id)) removeRecordWithMarks(comments, comment.id)
      for (const answer of answers.where('questionId', id)) removeRecordWithMarks(answers, answer.id)
      removeRecordWithMarks(posts, id)
    },
  }
}
