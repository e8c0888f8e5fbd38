import { PET_CHAT } from '../../services/endpoints/chat'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted } from '../../services/reply'
import { request } from '../../services/request'
import { createOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'

/** A pet or plant that takes part. */
export interface ConversationMember {
  id: number | string
  name: string
  avatar?: string
  /** Stands in for an empty `avatar`. */
  avatarUrl?: string
  cartoonImg?: string
  /** 2 for a plant. */
  type?: 1 | 2
  varietyId?: number
  catatoryId?: number
}

/** A conversation with the companions of the user's own pets. */
export interface ConversationRecord {
  id: number
  name: string
  avatar?: string
  conversationType: 'SINGLE' | 'GROUP'
  mute: boolean
  pinned: boolean
  /** The pet of a conversation with a single one. */
  singlePetId?: number | string | null
  /** What companions have written since the user last read. */
  unreadCount?: number
  /** As it is shown: a picture reads "[图片]". */
  lastMessageContent?: string
  lastMessageTime?: Time
  createTime?: Time
  /** Lists call the members so, */
  participant?: ConversationMember[]
  /** one conversation alone calls them so. */
  participants?: ConversationMember[]
}

type Id = number | string

export const listConversations = (isQuiet = false) =>
  request<ConversationRecord[]>({ url: PET_CHAT.CONVERSATIONS, isQuiet })

export const getConversation = (conversationId: Id) =>
  request<ConversationRecord>({ url: fillPath(PET_CHAT.CONVERSATION_DETAIL, { conversationId }), isQuiet: true })

/** The user's conversation with one pet alone; null while there is none. */
export const findConversationWith = (petId: Id) =>
  request<(Pick<ConversationRecord, 'conversationType'> & { id?: Id; conversationId?: Id }) | null>({
    url: fillPath(PET_CHAT.CONVERSATION_BY_PET, { petId }),
  })

/** Answers its id, also when there is one already. */
export const startConversation = (petId: Id) =>
  request<number>({ url: PET_CHAT.CONVERSATIONS, method: 'POST', data: { petId, conversationType: 'SINGLE' } })

/** Answers its id. The members keep their order. */
export const startGroup = (petIds: Id[]) =>
  createOnce({
    kind: 'group_chat',
    record: { petIds },
    create: () =>
      request<number>({ url: PET_CHAT.CONVERSATIONS, method: 'POST', data: { petIds, conversationType: 'GROUP' } }),
    list: () => listConversations(),
    isSame: ({ conversationType, participant = [] }) =>
      conversationType === 'GROUP' && participant.map(({ id }) => id).join() === petIds.join(),
  })

export const deleteConversation = (conversationId: Id) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_CHAT.CONVERSATION_DETAIL, { conversationId }), method: 'DELETE' }))

/** Nobody waits for it: what was read here will be told again with the next message. */
export const markConversationRead = (conversationId: Id) =>
  request({ url: PET_CHAT.MARK_READ, method: 'POST', data: { conversationId }, isQuiet: true })

export const pinConversation = (conversationId: Id, value: boolean) =>
  request({ url: PET_CHAT.PIN, method: 'POST', data: { conversationId, value } })

export const muteConversation = (conversationId: Id, value: boolean) =>
  request({ url: PET_CHAT.MUTE, method: 'POST', data: { conversationId, value } })
