import type { MessageRecord } from '../../app/data/chat/message'
import { PET_CHAT } from '../../app/services/endpoints/chat'
import { type Backend, NOT_POSSIBLE, ok, open, refuse, Refusal } from '../core/area'
import { POLICY_VIOLATION, sessionsOf } from '../users/sessions'
import type { Answering } from './answering'
import type { Connections } from './connections'
import { type Conversation, conversationsOf, type Message, told } from './conversations'

const LONGEST_TEXT = 5000
const MEDIA = ['IMAGE', 'LIVE_PHOTO']

/** Takes in what users say: texts over the websocket, pictures and films as calls. */
export function openChatSocket({ api, store }: Backend, connections: Connections, answers: Answering) {
  const sessions = sessionsOf(store)
  const conversations = conversationsOf(store)

  /** Takes in what the user has written. What comes again under the same name is there already. */
  function take(
    conversation: Conversation,
    { clientMessageId, ...sent }: Pick<Message, 'content' | 'messageType' | 'clientMessageId'>,
  ) {
    const known = clientMessageId && conversations.sentAs(conversation, clientMessageId)
    if (known) return known
    if (!sent.content.trim()) refuse(NOT_POSSIBLE, '消息不能为空')
    if (sent.content.length > LONGEST_TEXT) refuse(NOT_POSSIBLE, `消息不能超过${LONGEST_TEXT}个字`)
    if (sent.messageType === 'TEXT' && answers.pointsLeft(conversation.owner) <= 0)
      refuse(NOT_POSSIBLE, '积分不足，无法发送消息')
    answers.interrupt(conversation)
    const message = conversations.say(conversation, {
      ...sent,
      ...(clientMessageId && { clientMessageId }),
      senderType: 'USER',
      senderId: conversation.owner,
    })
    answers.expect(message)
    return message
  }

  api.post(PET_CHAT.SEND_MESSAGE, ({ user, input }) => {
    const messageType = input.text('messageType') as Message['messageType']
    if (!MEDIA.includes(messageType)) refuse(NOT_POSSIBLE, '不支持这种消息')
    const sent = { messageType, content: input.text('content'), clientMessageId: input.text('clientMessageId') }
    const message = take(conversations.own(user.id, input.text('conversationId')), sent)
    connections.send(user.id, { type: 'chat_message', data: told(message) })
    answers.begin(message)
    return ok(told(message))
  })

  async function receive(userId: number, text: string) {
    const frame = frameOf(text)
    if (frame?.type !== 'chat_message') return
    const { content, conversationId, chatId, clientMessageId, id } = frame.data
    const sent = {
      messageType: 'TEXT' as const,
      content: String(content ?? ''),
      clientMessageId: String(clientMessageId ?? id ?? ''),
    }
    const reply = (message: MessageRecord) => connections.send(userId, { type: 'chat_message', data: message })
    try {
      const message = store.run(() => take(conversations.own(userId, String(conversationId ?? chatId)), sent))
      await store.saved()
      reply(told(message))
      answers.begin(message)
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('A message was not stored:', error)
      const id = `failed_${sent.clientMessageId}`
      const failed = { ...sent, id, senderType: 'USER', senderId: userId, status: 'FAILED' } as const
      reply({ ...failed, conversationId: String(conversationId ?? chatId), sendTime: Date.now() })
      answers.tellPoints(userId)
    }
  }

  api.get<{ Params: { token: string } }>('/pet/chat/ws/:token', { ...open, websocket: true }, (socket, { params }) => {
    const user = sessions.userOf(params.token)
    if (!user) return socket.close(POLICY_VIOLATION, 'not signed in')
    connections.add(user.id, socket, (text) => void receive(user.id, text))
    sessions.closeAfter(sessions.signInOf(params.token), socket)
    answers.tellPoints(user.id)
  })
}

/** Of what it tells, only texts and numbers mean something. */
function frameOf(text: string): { type?: string; data: Record<string, unknown> } | undefined {
  try {
    const frame = JSON.parse(text)
    const plain = Object.entries({ ...frame.data }).filter(([, value]) => typeof value !== 'object')
    return { type: frame.type, data: Object.fromEntries(plain) }
  } catch {
    return undefined
  }
}
