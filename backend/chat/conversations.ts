import type { ConversationMember, ConversationRecord } from '../../app/data/chat/conversation'
import type { MessageRecord, MessageType } from '../../app/data/chat/message'
import { MESSAGE_PREVIEWS } from '../../app/data/general/codes'
import { refuse, sameId, GONE } from '../core/area'
import { defineTable, type Id, type Store } from '../core/store'
import { sampleConversations, sampleMessages } from './sample-talks'
import { categoryOf, likenessOf } from '../pets/categories'
import { type Pet, PETS } from '../spaces/space-access'

export interface Conversation {
  id: number
  owner: number
  /** In the order in which they were chosen. */
  petIds: number[]
  isGroup: boolean
  pinned: boolean
  mute: boolean
  /** The last message that the user has seen. */
  readUpTo: number
  createTime: number
}

export interface Message extends Omit<MessageRecord, 'id' | 'conversationId' | 'status'> {
  id: number
  conversationId: number
  owner: number
}

const CONVERSATIONS = defineTable<Conversation>('conversations', sampleConversations)
const MESSAGES = defineTable<Message>('chat-messages', sampleMessages)

/** Names of more pets than this are not all told. */
const NAMED = 3

const faceOf = (pet: Pet) => pet.avatar || pet.cartoonImg || likenessOf(pet)

/** Who talks with whom, and what was said. */
export function conversationsOf(store: Store) {
  const all = store.open(CONVERSATIONS)
  const messages = store.open(MESSAGES)
  const pets = store.open(PETS)

  const messagesOf = ({ id }: Pick<Conversation, 'id'>) => messages.where('conversationId', id)

  function unreadIn(conversation: Conversation) {
    const said = messagesOf(conversation)
    let count = 0
    for (let place = said.length - 1; said[place] && said[place]!.id > conversation.readUpTo; place--)
      if (said[place]!.senderType !== 'USER') count++
    return count
  }

  const conversations = {
    messagesOf,
    /** A sample conversation may be with pets that were removed before it came. */
    of: (userId: number) => all.where('owner', userId).filter((one) => conversations.membersOf(one).length),
    get: (id: number) => all.get(id),
    all: () => all.all(),

    own(userId: number, id: Id) {
      const found = all.get(id)
      return found?.owner === userId ? found : refuse(GONE, '会话不存在或已被删除')
    },

    /** Pets that are still there. */
    membersOf: ({ petIds }: Conversation) => petIds.flatMap((id) => pets.get(id) ?? []),

    nameOf(conversation: Conversation) {
      const names = conversations.membersOf(conversation).map(({ name }) => name)
      return names.length > NAMED ? `${names[0]}、${names[1]}等${names.length}只宠物` : names.join('、')
    },

    recordOf(conversation: Conversation): ConversationRecord {
      const { id, isGroup, pinned, mute, createTime } = conversation
      const members = conversations.membersOf(conversation)
      const last = messagesOf(conversation).at(-1)
      return {
        id,
        name: conversations.nameOf(conversation),
        avatar: members[0] && faceOf(members[0]),
        conversationType: isGroup ? 'GROUP' : 'SINGLE',
        pinned,
        mute,
        singlePetId: isGroup ? null : members[0]?.id,
        unreadCount: unreadIn(conversation),
        lastMessageContent: last && previewOf(last),
        lastMessageTime: last?.sendTime ?? createTime,
        createTime,
      }
    },

    withPet: (userId: number, petId: Id) =>
      all.where('owner', userId).find(({ isGroup, petIds }) => !isGroup && sameId(petIds[0], petId)),

    start: (owner: number, petIds: number[], isGroup: boolean) =>
      all.add({ owner, petIds, isGroup, pinned: false, mute: false, readUpTo: 0, createTime: Date.now() }),

    change: (id: number, changes: Partial<Pick<Conversation, 'pinned' | 'mute' | 'petIds'>>) => all.update(id, changes),

    markRead(conversation: Conversation) {
      const readUpTo = messagesOf(conversation).at(-1)?.id ?? 0
      if (readUpTo !== conversation.readUpTo) all.update(conversation.id, { readUpTo })
    },

    remove(conversation: Conversation) {
      for (const { id } of messagesOf(conversation)) messages.remove(id)
      all.remove(conversation.id)
    },

    /** Times rise within a conversation, whatever the clock does. */
    say(
      conversation: Conversation,
      message: Pick<Message, 'content' | 'messageType' | 'senderType' | 'senderId'> & Partial<Message>,
    ) {
      const last = messagesOf(conversation).at(-1)
      const sendTime = Math.max(Date.now(), (last?.sendTime ?? 0) + 1)
      return messages.add({ ...message, conversationId: conversation.id, owner: conversation.owner, sendTime })
    },

    message: (id: Id) => messages.get(id),

    /** What was said to a message; an answer's `requestId` tells which. */
    answersTo: ({ id, conversationId }: Message) =>
      messages
        .where('conversationId', conversationId)
        .filter(({ requestId }) => requestId?.startsWith(requestIdOf(id))),

    /** A message that the app has sent before under this name. */
    sentAs: (conversation: Conversation, clientMessageId: string) =>
      messages.where('clientMessageId', clientMessageId).find((one) => one.conversationId === conversation.id),
  }
  return conversations
}

/** Names the answers to a message; several companions may answer. */
export const requestIdOf = (question: number, place: number | '' = '') => `r${question}-${place}`

export const memberOf = (pet: Pet): ConversationMember => {
  const { id, name, avatar, cartoonImg, varietyId, catatoryId } = pet
  return {
    id,
    name,
    avatar,
    avatarUrl: faceOf(pet),
    cartoonImg,
    type: categoryOf(catatoryId)?.type,
    varietyId,
    catatoryId,
  }
}

export const told = ({ owner: _, ...message }: Message): MessageRecord => ({ ...message, status: 'SUCCESS' })

const previewOf = ({ messageType, content }: { messageType: MessageType; content: string }) =>
  MESSAGE_PREVIEWS[messageType] ?? content
