import { PET_CHAT } from '../../app/services/endpoints/chat'
import type { IncomingFrame } from '../../app/data/chat/frames'
import type { MessageRecord } from '../../app/data/chat/message'
import { type Area, type Input, NOT_POSSIBLE, ok, open, pageOf, refuse, Refusal, route } from '../core/area'
import { GONE, homesOf, type Pet, PETS } from '../spaces/homes'
import { POLICY_VIOLATION, sessionsOf } from '../users/sessions'
import { answering } from './answering'
import { chatPointsOf } from './chat-points'
import { unaskedOf } from './companions/unasked'
import { openConnections } from './connections'
import { type Conversation, conversationsOf, memberOf, type Message, told } from './conversations'
import { addSpeechRecognition } from './speech'

const GROUP_SIZE = { least: 2, most: 20 }
/** ms between two looks at what has happened. */
const ROUND = 5 * 60_000
const LONGEST_TEXT = 5000
const MEDIA = ['IMAGE', 'LIVE_PHOTO']

/** Conversations with the companions of a user's pets: calls for the lists and histories, a websocket for the talk. */
export const chat: Area = (backend) => {
  const { api, store, bus } = backend
  const sessions = sessionsOf(store)
  const homes = homesOf(store)
  const pets = store.open(PETS)
  const conversations = conversationsOf(store)
  const points = chatPointsOf(store)
  const connections = openConnections()
  const answers = answering(backend, connections)

  const own = (userId: number, input: Input) => conversations.own(userId, input.text('conversationId'))
  const tellPoints = (userId: number) =>
    connections.send(userId, { type: 'points_update', data: { points: points.of(userId) } })

  // ---- Lists and histories ------------------------------------------------------------------------------------------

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
      const pet = homes.ownPet(user.id, input.text('petId'))
      return ok((conversations.withPet(user.id, pet.id) ?? conversations.start(user.id, [pet.id], false)).id)
    }
    const chosen = [...new Set([input.all.petIds ?? []].flat().map(String))]
    const { least, most } = GROUP_SIZE
    if (chosen.length < least) refuse(NOT_POSSIBLE, `至少选择${least}个宠物`)
    if (chosen.length > most) refuse(NOT_POSSIBLE, `最多只能选择${most}个`)
    const petIds = chosen.map((id) => homes.ownPet(user.id, id).id)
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

  // ---- What is said -------------------------------------------------------------------------------------------------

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
    const message = conversations.say(conversation, {
      ...sent,
      ...(clientMessageId && { clientMessageId }),
      senderType: 'USER',
      senderId: conversation.owner,
    })
    answers.expect(message)
    return message
  }

  api.post(PET_CHAT.SEND_MESSAGE, async ({ user, input }) => {
    const messageType = input.text('messageType') as Message['messageType']
    if (!MEDIA.includes(messageType)) refuse(NOT_POSSIBLE, '不支持这种消息')
    const sent = { messageType, content: input.text('content'), clientMessageId: input.text('clientMessageId') }
    const message = take(own(user.id, input), sent)
    void store.saved().then(() => {
      connections.send(user.id, { type: 'chat_message', data: told(message) })
      answers.begin(message)
    })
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
    const reply = (message: MessageRecord): IncomingFrame => ({ type: 'chat_message', data: message })
    try {
      const message = store.run(() => take(conversations.own(userId, String(conversationId ?? chatId)), sent))
      await store.saved()
      connections.send(userId, reply(told(message)))
      answers.begin(message)
    } catch (error) {
      if (!(error instanceof Refusal)) console.error('A message was not stored:', error)
      const id = `failed_${sent.clientMessageId}`
      const failed = { ...sent, id, senderType: 'USER', senderId: userId, status: 'FAILED' } as const
      connections.send(
        userId,
        reply({ ...failed, conversationId: String(conversationId ?? chatId), sendTime: Date.now() }),
      )
      tellPoints(userId)
    }
  }

  api.get<{ Params: { token: string } }>('/pet/chat/ws/:token', { ...open, websocket: true }, (socket, { params }) => {
    const user = sessions.userOf(params.token)
    if (!user) return socket.close(POLICY_VIOLATION, 'not signed in')
    connections.add(user.id, socket)
    sessions.closeAfter(sessions.signInOf(params.token), socket)
    socket.on('message', (text) => void receive(user.id, String(text)))
    tellPoints(user.id)
  })

  addSpeechRecognition(backend)

  function sayUnasked(conversation: Conversation, pet: Pet, content: string) {
    const message = conversations.say(conversation, {
      content,
      messageType: 'TEXT',
      senderType: 'PET',
      senderId: pet.id,
      senderName: pet.name,
    })
    void store.saved().then(() => connections.send(pet.owner, { type: 'chat_message', data: told(message) }))
  }

  /** Companions write by themselves when something has happened. */
  function lookAround(now = Date.now()) {
    const alone = conversations.all().filter(({ isGroup }) => !isGroup)
    for (const owner of new Set(alone.map((one) => one.owner))) {
      const members = alone.filter((one) => one.owner === owner).flatMap(conversations.membersOf)
      const news = unaskedOf(store, owner, members, now)
      if (news) sayUnasked(conversations.withPet(owner, news.pet.id)!, news.pet, news.content)
    }
  }

  // A new day brings new points, also to those who stay connected over midnight.
  let day = new Date().getDate()
  const timer = setInterval(() => {
    store.run(lookAround)
    if (day !== new Date().getDate()) connections.users().forEach(tellPoints)
    day = new Date().getDate()
  }, ROUND).unref()
  api.addHook('onClose', async () => clearInterval(timer))
  bus.on('control-clock', lookAround)

  // ---- What happens elsewhere ---------------------------------------------------------------------------------------

  const conversationsWith = (petId: number) => conversations.all().filter(({ petIds }) => petIds.includes(petId))

  bus.on('pet-changed', (petId) => {
    for (const conversation of conversationsWith(petId)) {
      const { id: chatId, name, avatar } = conversations.recordOf(conversation)
      const groupMembers = conversations.membersOf(conversation).map(memberOf)
      connections.send(conversation.owner, {
        type: 'chat_info_update',
        data: { chatId, name, avatar, groupMembers },
      })
    }
  })
  bus.on('pet-removed', (petId) => {
    for (const conversation of conversationsWith(petId)) {
      const petIds = conversation.petIds.filter((id) => id !== petId)
      if (petIds.length) conversations.change(conversation.id, { petIds })
      else conversations.remove(conversation)
    }
  })
  bus.on('account-deleted', connections.close)

  bus.on('control-chat', ({ userId, points: wanted, say, next }) => {
    if (wanted !== undefined) {
      points.set(userId, wanted)
      tellPoints(userId)
    }
    if (say) {
      const pet = pets.get(say.petId) ?? refuse(GONE, 'no such pet')
      const conversation = conversations.withPet(userId, pet.id) ?? conversations.start(userId, [pet.id], false)
      const { text, times = 1 } = say
      for (let count = 1; count <= times; count++) sayUnasked(conversation, pet, times > 1 ? `${text} ${count}` : text)
    }
    if (next) answers.plan(next)
  })

  answers.resume()
}

function frameOf(text: string): { type?: string; data: Record<string, unknown> } | undefined {
  try {
    const frame = JSON.parse(text)
    return { type: frame.type, data: { ...frame.data } }
  } catch {
    return undefined
  }
}
