import type { ConversationMember, ConversationRecord } from '../../app/data/chat/conversation'
import type { MessageRecord, MessageType } from '../../app/data/chat/message'
import { MESSAGE_PREVIEWS } from '../../app/data/general/codes'
import { refuse, isSameId, GONE } from '../core/routes'
import { defineTable, type Id, type Store } from '../core/store'
import { createSampleConversations, createSampleMessages } from './sample-conversations'
import { findPetCategory, getPortraitUrl } from '../pets/categories'
import { type Pet, PETS } from '../spaces/space-access'

export interface Conversation {
  id: number
  owner: number
  /** Ids of the members, in the order in which the user chose them. */
  petIds: number[]
  isGroup: boolean
  pinned: boolean
  mute: boolean
  /** Id of the last message that the user has read. */
  readUpTo: number
  createTime: number
}

export interface Message extends Omit<MessageRecord, 'id' | 'conversationId' | 'status'> {
  id: number
  conversationId: number
  owner: number
}

const CONVERSATIONS = defineTable<Conversation>('conversations', createSampleConversations)
const MESSAGES = defineTable<Message>('chat-messages', createSampleMessages)

/** Maximum number of pets that the name of a conversation lists completely. */
const MAX_LISTED_NAMES = 3

const getPetPicture = (pet: Pet) => pet.avatar || pet.cartoonImg || getPortraitUrl(pet)

/** Gives access to the saved conversations and their messages. */
export function createConversationAccess(store: Store) {
  const conversationTable = store.open(CONVERSATIONS)
  const messages = store.open(MESSAGES)
  const pets = store.open(PETS)

  const getMessages = ({ id }: Pick<Conversation, 'id'>) => messages.where('conversationId', id)

  function countUnread(conversation: Conversation) {
    const conversationMessages = getMessages(conversation)
    let count = 0
    for (
      let index = conversationMessages.length - 1;
      conversationMessages[index] && conversationMessages[index]!.id > conversation.readUpTo;
      index--
    )
      if (conversationMessages[index]!.senderType !== 'USER') count++
    return count
  }

  const conversations = {
    getMessages,
    /**
     * Returns the conversations of a user. Leaves out those without members: the pets of a sample conversation may have
     * been removed before the conversation was added.
     */
    getConversationsByUser: (userId: number) =>
      conversationTable.where('owner', userId).filter((conversation) => conversations.getMembers(conversation).length),
    findConversation: (id: number) => conversationTable.get(id),
    getAllConversations: () => conversationTable.getAllRecords(),

    requireOwnConversation(userId: number, id: Id) {
      const conversation = conversationTable.get(id)
      return conversation?.owner === userId ? conversation : refuse(GONE, '会话不存在或已被删除')
    },

    /** Returns the pets of a conversation that still exist. */
    getMembers: ({ petIds }: Conversation) => petIds.flatMap((id) => pets.get(id) ?? []),

    formatName(conversation: Conversation) {
      const names = conversations.getMembers(conversation).map(({ name }) => name)
      return names.length > MAX_LISTED_NAMES ? `${names[0]}、${names[1]}等${names.length}只宠物` : names.join('、')
    },

    toConversationRecord(conversation: Conversation): ConversationRecord {
      const { id, isGroup, pinned, mute, createTime } = conversation
      const members = conversations.getMembers(conversation)
      const lastMessage = getMessages(conversation).at(-1)
      return {
        id,
        name: conversations.formatName(conversation),
        avatar: members[0] && getPetPicture(members[0]),
        conversationType: isGroup ? 'GROUP' : 'SINGLE',
        pinned,
        mute,
        singlePetId: isGroup ? null : members[0]?.id,
        unreadCount: countUnread(conversation),
        lastMessageContent: lastMessage && formatPreview(lastMessage),
        lastMessageTime: lastMessage?.sendTime ?? createTime,
        createTime,
      }
    },

    /** Finds the conversation of a user with only this pet. Ignores groups. */
    findConversationWithPet: (userId: number, petId: Id) =>
      conversationTable.where('owner', userId).find(({ isGroup, petIds }) => !isGroup && isSameId(petIds[0], petId)),

    createConversation: (owner: number, petIds: number[], isGroup: boolean) =>
      conversationTable.add({
        owner,
        petIds,
        isGroup,
        pinned: false,
        mute: false,
        readUpTo: 0,
        createTime: Date.now(),
      }),

    update: (id: number, changes: Partial<Pick<Conversation, 'pinned' | 'mute' | 'petIds'>>) =>
      conversationTable.update(id, changes),

    markRead(conversation: Conversation) {
      const readUpTo = getMessages(conversation).at(-1)?.id ?? 0
      if (readUpTo !== conversation.readUpTo) conversationTable.update(conversation.id, { readUpTo })
    },

    remove(conversation: Conversation) {
      for (const { id } of getMessages(conversation)) messages.remove(id)
      conversationTable.remove(conversation.id)
    },

    /** Saves a message. Its time is always later than that of the message before it, even if the clock was set back. */
    addMessage(
      conversation: Conversation,
      message: Pick<Message, 'content' | 'messageType' | 'senderType' | 'senderId'> & Partial<Message>,
    ) {
      const lastMessage = getMessages(conversation).at(-1)
      const sendTime = Math.max(Date.now(), (lastMessage?.sendTime ?? 0) + 1)
      return messages.add({ ...message, conversationId: conversation.id, owner: conversation.owner, sendTime })
    },

    findMessage: (id: Id) => messages.get(id),

    /**
     * Returns the answers to a message of the user. They are found by their `requestId`, which contains the id of that
     * message.
     */
    getAnswers: ({ id, conversationId }: Message) =>
      messages
        .where('conversationId', conversationId)
        .filter(({ requestId }) => requestId?.startsWith(buildRequestId(id))),

    /** Finds a message that the app has already sent with this `clientMessageId`. */
    findSentMessage: (conversation: Conversation, clientMessageId: string) =>
      messages.where('clientMessageId', clientMessageId).find((message) => message.conversationId === conversation.id),
  }
  return conversations
}

/**
 * Builds the id of an answer from the id of the user's message and the position among its answers. Without a position,
 * returns the common beginning of the ids of all its answers.
 */
export const buildRequestId = (messageId: number, answerIndex: number | '' = '') => `r${messageId}-${answerIndex}`

export const toConversationMember = (pet: Pet): ConversationMember => {
  const { id, name, avatar, cartoonImg, varietyId, catatoryId } = pet
  return {
    id,
    name,
    avatar,
    avatarUrl: getPetPicture(pet),
    cartoonImg,
    type: findPetCategory(catatoryId)?.type,
    varietyId,
    catatoryId,
  }
}

export const toMessageRecord = ({ owner: _, ...message }: Message): MessageRecord => ({ ...message, status: 'SUCCESS' })

const formatPreview = ({ messageType, content }: { messageType: MessageType; content: string }) =>
  MESSAGE_PREVIEWS[messageType] ?? content
