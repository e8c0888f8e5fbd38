import { PET_CHAT } from '../../services/endpoints/chat'
import { fillPath } from '../../services/fill-path'
import { treatGoneAsDeleted } from '../../services/reply'
import { request } from '../../services/request'
import { createRecordOnce } from '../general/create-once'
import type { Time } from '../general/time-labels'

/** A pet or plant that takes part in a conversation. */
export interface ConversationMember {
  id: number | string
  name: string
  avatar?: string
  /** The picture to show if `avatar` is empty. */
  avatarUrl?: string
  cartoonImg?: string
  /** 1 for an animal, 2 for a plant. */
  type?: 1 | 2
  varietyId?: number
  catatoryId?: number
}

/** A conversation of the user with one or several of their pets, which answer as companions. */
export interface ConversationRecord {
  id: number
  name: string
  avatar?: string
  conversationType: 'SINGLE' | 'GROUP'
  mute: boolean
  pinned: boolean
  /** The id of the pet if there is only one. */
  singlePetId?: number | string | null
  /** Number of messages from companions that the user has not read. */
  unreadCount?: number
  /** The text that lists show for the last message, such as "[图片]" for a picture. */
  lastMessageContent?: string
  lastMessageTime?: Time
  createTime?: Time
  /** The members, in a reply with a list of conversations. */
  participant?: ConversationMember[]
  /** The members, in a reply with a single conversation. */
  participants?: ConversationMember[]
}

type Id = number | string

export const listConversations = (shouldHideErrors = false) =>
  request<ConversationRecord[]>({ url: PET_CHAT.CONVERSATIONS, isQuiet: shouldHideErrors })

export const getConversation = (conversationId: Id) =>
  request<ConversationRecord>({ url: fillPath(PET_CHAT.CONVERSATION_DETAIL, { conversationId }), isQuiet: true })

/** Returns the user's conversation with this pet alone, or null if there is none. */
export const findConversationWithPet = (petId: Id) =>
  request<(Pick<ConversationRecord, 'conversationType'> & { id?: Id; conversationId?: Id }) | null>({
    url: fillPath(PET_CHAT.CONVERSATION_BY_PET, { petId }),
  })

/** Returns the id of the conversation with a pet. Creates the conversation if there is none. */
export const startConversation = (petId: Id) =>
  request<number>({ url: PET_CHAT.CONVERSATIONS, method: 'POST', data: { petId, conversationType: 'SINGLE' } })

/** Creates a group conversation and returns its id. The pets keep their order. */
export const startGroupConversation = (petIds: Id[]) =>
  createRecordOnce({
    kind: 'group_chat',
    record: { petIds },
    sendCreateRequest: () =>
      request<number>({ url: PET_CHAT.CONVERSATIONS, method: 'POST', data: { petIds, conversationType: 'GROUP' } }),
    loadExistingRecords: () => listConversations(),
    isDuplicate: ({ conversationType, participant = [] }) =>
      conversationType === 'GROUP' && participant.map(({ id }) => id).join() === petIds.join(),
  })

export const deleteConversation = (conversationId: Id) =>
  treatGoneAsDeleted(request({ url: fillPath(PET_CHAT.CONVERSATION_DETAIL, { conversationId }), method: 'DELETE' }))

/**
 * Marks all messages of a conversation as read. Shows no error toast if the request fails, because the app sends it
 * again when the user reads the next message.
 */
export const markConversationRead = (conversationId: Id) =>
  request({ url: PET_CHAT.MARK_READ, method: 'POST', data: { conversationId }, isQuiet: true })

export const pinConversation = (conversationId: Id, isPinned: boolean) =>
  request({ url: PET_CHAT.PIN, method: 'POST', data: { conversationId, value: isPinned } })

export const muteConversation = (conversationId: Id, isMuted: boolean) =>
  request({ url: PET_CHAT.MUTE, method: 'POST', data: { conversationId, value: isMuted } })
