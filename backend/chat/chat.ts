import { PET_CHAT } from '../../app/services/endpoints/chat'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, paginate, refuse, toRoutePath } from '../core/routes'
import { createSpaceAccess } from '../spaces/space-access'
import { createAnswerService } from './answer-service'
import { handleChatEvents } from './chat-events'
import { addMessageRoutes } from './message-routes'
import { createConnections } from './connections'
import { createConversationAccess, toConversationMember, toMessageRecord } from './conversations'
import { addSpeechRecognition } from './speech-recognition'

const GROUP_SIZE = { min: 2, max: 20 }
/**
 * Maximum number of members in all conversations of a user together. New groups are refused above it, because phones
 * load the complete list of conversations.
 */
const MAX_TOTAL_MEMBERS = 2000

/**
 * Adds the routes for the conversations of users with their companions: the list, the history and the settings. Also
 * starts the modules that receive and answer messages.
 */
export const chat: RouteModule = (backend) => {
  const { api, store } = backend
  const access = createSpaceAccess(store)
  const conversations = createConversationAccess(store)
  const connections = createConnections(store)
  const answerService = createAnswerService(backend, connections)

  const requireOwnConversation = (userId: number, input: Input) =>
    conversations.requireOwnConversation(userId, input.text('conversationId'))

  api.get(PET_CHAT.CONVERSATIONS, ({ user }) =>
    ok(
      conversations
        .getConversationsByUser(user.id)
        .map((conversation) => ({
          ...conversations.toConversationRecord(conversation),
          participant: conversations.getMembers(conversation).map(toConversationMember),
        }))
        .sort((a, b) => Number(b.lastMessageTime) - Number(a.lastMessageTime)),
    ),
  )

  api.post(PET_CHAT.CONVERSATIONS, ({ user, input }) => {
    if (input.text('conversationType') !== 'GROUP') {
      const pet = access.requireOwnPet(user.id, input.text('petId'))
      return ok(
        (
          conversations.findConversationWithPet(user.id, pet.id) ??
          conversations.createConversation(user.id, [pet.id], false)
        ).id,
      )
    }
    const selectedIds = [...new Set(input.textList('petIds'))]
    const { min, max } = GROUP_SIZE
    if (selectedIds.length < min) refuse(NOT_POSSIBLE, `至少选择${min}个宠物`)
    if (selectedIds.length > max) refuse(NOT_POSSIBLE, `最多只能选择${max}个`)
    const petIds = selectedIds.map((id) => access.requireOwnPet(user.id, id).id)
    if (
      conversations.getConversationsByUser(user.id).flatMap((conversation) => conversation.petIds).length >=
      MAX_TOTAL_MEMBERS
    )
      refuse(NOT_POSSIBLE, `所有会话最多共有${MAX_TOTAL_MEMBERS}个成员，请先删除不再需要的`)
    return ok(conversations.createConversation(user.id, petIds, true).id)
  })

  api.get(toRoutePath(PET_CHAT.CONVERSATION_BY_PET), ({ user, input }) => {
    const conversation = conversations.findConversationWithPet(user.id, input.text('petId'))
    return ok(conversation ? conversations.toConversationRecord(conversation) : null)
  })

  api.get(toRoutePath(PET_CHAT.CONVERSATION_DETAIL), ({ user, input }) => {
    const conversation = requireOwnConversation(user.id, input)
    return ok({
      ...conversations.toConversationRecord(conversation),
      participants: conversations.getMembers(conversation).map(toConversationMember),
    })
  })

  api.delete(toRoutePath(PET_CHAT.CONVERSATION_DETAIL), ({ user, input }) => {
    conversations.remove(requireOwnConversation(user.id, input))
    return ok(true)
  })

  api.get(toRoutePath(PET_CHAT.MESSAGES), ({ user, input }) => {
    const { list, total } = paginate(conversations.getMessages(requireOwnConversation(user.id, input)).reverse(), input)
    return ok({ list: list.map(toMessageRecord), total })
  })

  api.post(PET_CHAT.MARK_READ, ({ user, input }) => {
    const conversation = requireOwnConversation(user.id, input)
    conversations.markRead(conversation)
    connections.sendFrames(user.id, { type: 'chat_info_update', data: { chatId: conversation.id, unreadCount: 0 } })
    return ok(true)
  })

  for (const [path, field, frameField] of [
    [PET_CHAT.PIN, 'pinned', 'pinned'],
    [PET_CHAT.MUTE, 'mute', 'isMuted'],
  ] as const) {
    api.post(path, ({ user, input }) => {
      const { id } = requireOwnConversation(user.id, input)
      const value = input.text('value') === 'true'
      conversations.update(id, { [field]: value })
      connections.sendFrames(user.id, { type: 'chat_info_update', data: { chatId: id, [frameField]: value } })
      return ok(true)
    })
  }

  addMessageRoutes(backend, connections, answerService)
  addSpeechRecognition(backend)
  handleChatEvents(backend, connections, answerService)

  answerService.resumeAnswers()
}
