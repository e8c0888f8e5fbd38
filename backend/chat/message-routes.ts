import type { MessageRecord } from '../../app/data/chat/message'
import { PET_CHAT } from '../../app/services/endpoints/chat'
import { type Backend, NOT_POSSIBLE, ok, publicRoute, refuse, Refusal } from '../core/routes'
import { POLICY_VIOLATION, createSessions } from '../users/sessions'
import type { AnswerService } from './answer-service'
import type { Connections } from './connections'
import { type Conversation, createConversationAccess, type Message, toMessageRecord } from './conversations'

const MAX_TEXT_LENGTH = 5000
const MEDIA_TYPES = ['IMAGE', 'LIVE_PHOTO']

/**
 * Adds the routes that receive messages of users: a websocket for texts, and a POST request for pictures and live
 * photos.
 */
export function addMessageRoutes({ api, store }: Backend, connections: Connections, answerService: AnswerService) {
  const sessions = createSessions(store)
  const conversations = createConversationAccess(store)

  /** Saves a message of a user. If it was sent before with the same `clientMessageId`, returns the saved one. */
  function saveUserMessage(
    conversation: Conversation,
    { clientMessageId, ...sent }: Pick<Message, 'content' | 'messageType' | 'clientMessageId'>,
  ) {
    const existingMessage = clientMessageId && conversations.findSentMessage(conversation, clientMessageId)
    if (existingMessage) return existingMessage
    if (!sent.content.trim()) refuse(NOT_POSSIBLE, '消息不能为空')
    if (sent.content.length > MAX_TEXT_LENGTH) refuse(NOT_POSSIBLE, `消息不能超过${MAX_TEXT_LENGTH}个字`)
    if (sent.messageType === 'TEXT' && answerService.getAvailablePoints(conversation.owner) <= 0)
      refuse(NOT_POSSIBLE, '积分不足，无法发送消息')
    answerService.finishModelAnswer(conversation)
    const message = conversations.addMessage(conversation, {
      ...sent,
      ...(clientMessageId && { clientMessageId }),
      senderType: 'USER',
      senderId: conversation.owner,
    })
    answerService.addUnansweredMessage(message)
    return message
  }

  api.post(PET_CHAT.SEND_MESSAGE, ({ user, input }) => {
    const messageType = input.text('messageType') as Message['messageType']
    if (!MEDIA_TYPES.includes(messageType)) refuse(NOT_POSSIBLE, '不支持这种消息')
    const sent = { messageType, content: input.text('content'), clientMessageId: input.text('clientMessageId') }
    const message = saveUserMessage(conversations.requireOwnConversation(user.id, input.text('conversationId')), sent)
    connections.sendFrames(user.id, { type: 'chat_message', data: toMessageRecord(message) })
    answerService.startAnswer(message)
    return ok(toMessageRecord(message))
  })

  async function receiveUserMessage(userId: number, text: string) {
    const frame = parseFrame(text)
    if (frame?.type !== 'chat_message') return
    const { content, conversationId, chatId, clientMessageId, id } = frame.data
    const sent = {
      messageType: 'TEXT' as const,
      content: String(content ?? ''),
      clientMessageId: String(clientMessageId ?? id ?? ''),
    }
    const sendReply = (message: MessageRecord) =>
      connections.sendFrames(userId, { type: 'chat_message', data: message })
    try {
      const message = store.runTransaction(() =>
        saveUserMessage(conversations.requireOwnConversation(userId, String(conversationId ?? chatId)), sent),
      )
      await store.waitUntilSaved()
      sendReply(toMessageRecord(message))
      answerService.startAnswer(message)
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('A message was not stored:', error)
      const id = `failed_${sent.clientMessageId}`
      const failedMessage = { ...sent, id, senderType: 'USER', senderId: userId, status: 'FAILED' } as const
      sendReply({ ...failedMessage, conversationId: String(conversationId ?? chatId), sendTime: Date.now() })
      answerService.sendRemainingPoints(userId)
    }
  }

  api.get<{ Params: { token: string } }>(
    '/pet/chat/ws/:token',
    { ...publicRoute, websocket: true },
    (socket, { params }) => {
      const user = sessions.findUser(params.token)
      if (!user) return socket.close(POLICY_VIOLATION, 'not signed in')
      connections.add(user.id, socket, (text) => void receiveUserMessage(user.id, text))
      sessions.closeSocketAfterSignOut(sessions.findSignInId(params.token), socket)
      answerService.sendRemainingPoints(user.id)
    },
  )
}

/**
 * Parses a websocket message. Leaves out fields with objects or lists, because all expected fields are texts or
 * numbers.
 */
function parseFrame(text: string): { type?: string; data: Record<string, unknown> } | undefined {
  try {
    const frame = JSON.parse(text)
    const plainFields = Object.entries({ ...frame.data }).filter(([, value]) => typeof value !== 'object')
    return { type: frame.type, data: Object.fromEntries(plainFields) }
  } catch {
    return undefined
  }
}
