import { PET_CHAT } from '../../app/services/endpoints/chat'
import { type Area, type Input, NOT_POSSIBLE, ok, pageOf, refuse, route } from '../core/area'
import { createSpaceAccess } from '../spaces/space-access'
import { answering } from './answering'
import { followNews } from './chat-news'
import { openChatSocket } from './chat-socket'
import { openConnections } from './connections'
import { conversationsOf, memberOf, told } from './conversations'
import { addSpeechRecognition } from './speech'

const GROUP_SIZE = { least: 2, most: 20 }
/** Members of all conversations. With so many there are no more groups: the phone gets the whole list. */
const MOST = 2000

/** Conversations with the companions of a user's pets: their list and their histories here, the talk itself beside it. */
export const chat: Area = (backend) => {
  const { api, store } = backend
  const access = createSpaceAccess(store)
  const conversations = conversationsOf(store)
  const connections = openConnections(store)
  const answers = answering(backend, connections)

  const own = (userId: number, input: Input) => conversations.own(userId, input.text('conversationId'))

  api.get(PET_CHAT.CONVERSATIONS, ({ user }) =>
    ok(
      conversations
        .of(user.id)
        .map((one) => ({ ...conversations.recordOf(one), participant: conversations.membersOf(one).map(memberOf) }))
        .sort((a, b) => Number(b.lastMessageTime) - Number(a.lastMessageTime)),
    ),
  )

  api.post(PET_CHAT.CONVERSATIONS, ({ user, input }) => {
    if (input.text('conversationType') !== 'GROUP') {
      const pet = access.requireOwnPet(user.id, input.text('petId'))
      return ok((conversations.withPet(user.id, pet.id) ?? conversations.start(user.id, [pet.id], false)).id)
    }
    const chosen = [...new Set(input.texts('petIds'))]
    const { least, most } = GROUP_SIZE
    if (chosen.length < least) refuse(NOT_POSSIBLE, `至少选择${least}个宠物`)
    if (chosen.length > most) refuse(NOT_POSSIBLE, `最多只能选择${most}个`)
    const petIds = chosen.map((id) => access.requireOwnPet(user.id, id).id)
    if (conversations.of(user.id).flatMap((one) => one.petIds).length >= MOST)
      refuse(NOT_POSSIBLE, `所有会话最多共有${MOST}个成员，请先删除不再需要的`)
    return ok(conversations.start(user.id, petIds, true).id)
  })

  api.get(route(PET_CHAT.CONVERSATION_BY_PET), ({ user, input }) => {
    const found = conversations.withPet(user.id, input.text('petId'))
    return ok(found ? conversations.recordOf(found) : null)
  })

  api.get(route(PET_CHAT.CONVERSATION_DETAIL), ({ user, input }) => {
    const one = own(user.id, input)
    return ok({ ...conversations.recordOf(one), participants: conversations.membersOf(one).map(memberOf) })
  })

  api.delete(route(PET_CHAT.CONVERSATION_DETAIL), ({ user, input }) => {
    conversations.remove(own(user.id, input))
    return ok(true)
  })

  api.get(route(PET_CHAT.MESSAGES), ({ user, input }) => {
    const { list, total } = pageOf(conversations.messagesOf(own(user.id, input)).reverse(), input)
    return ok({ list: list.map(told), total })
  })

  api.post(PET_CHAT.MARK_READ, ({ user, input }) => {
    const conversation = own(user.id, input)
    conversations.markRead(conversation)
    connections.send(user.id, { type: 'chat_info_update', data: { chatId: conversation.id, unreadCount: 0 } })
    return ok(true)
  })

  for (const [path, field, shown] of [
    [PET_CHAT.PIN, 'pinned', 'pinned'],
    [PET_CHAT.MUTE, 'mute', 'isMuted'],
  ] as const) {
    api.post(path, ({ user, input }) => {
      const { id } = own(user.id, input)
      const value = input.text('value') === 'true'
      conversations.change(id, { [field]: value })
      connections.send(user.id, { type: 'chat_info_update', data: { chatId: id, [shown]: value } })
      return ok(true)
    })
  }

  openChatSocket(backend, connections, answers)
  addSpeechRecognition(backend)
  followNews(backend, connections, answers)

  answers.resume()
}
