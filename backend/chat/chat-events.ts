import { setImmediate } from 'node:timers/promises'
import { type Backend, refuse, GONE } from '../core/routes'
import { runPeriodically } from '../core/run-periodically'
import { type Pet, PETS } from '../spaces/space-access'
import type { AnswerService } from './answer-service'
import { createChatPoints } from './chat-points'
import { trainTopicClassifiers } from './companions/help-topics'
import { createEventMessage } from './companions/event-messages'
import type { Connections } from './connections'
import { type Conversation, createConversationAccess, toMember, toMessageRecord } from './conversations'

/** Milliseconds between two checks for events that companions write about, such as a birthday. */
const CHECK_INTERVAL_MS = 5 * 60_000

/**
 * Updates the chats when something happens elsewhere: companions write about events such as birthdays, points are
 * renewed at midnight, and changed or removed pets are updated in their conversations.
 */
export function handleChatEvents({ api, store, bus }: Backend, connections: Connections, answerService: AnswerService) {
  const pets = store.open(PETS)
  const conversations = createConversationAccess(store)
  const points = createChatPoints(store)

  function sendCompanionMessage(conversation: Conversation, pet: Pet, content: string) {
    const message = conversations.addMessage(conversation, {
      content,
      messageType: 'TEXT',
      senderType: 'PET',
      senderId: pet.id,
      senderName: pet.name,
    })
    connections.send(pet.owner, { type: 'chat_message', data: toMessageRecord(message) })
  }

  /** Lets companions write about new events, at most one message for each user. */
  async function sendEventMessages(now = Date.now()) {
    await trainTopicClassifiers()
    for (const owner of new Set(conversations.getAll().map((conversation) => conversation.owner))) {
      store.runTransaction(() => sendEventMessage(owner, now))
      // Lets waiting requests run in between, because a user with many pets takes long.
      await setImmediate()
    }
  }
  function sendEventMessage(owner: number, now: number) {
    const singleConversations = conversations.getByUser(owner).filter(({ isGroup }) => !isGroup)
    const eventMessage = createEventMessage(store, owner, singleConversations.flatMap(conversations.getMembers), now)
    if (eventMessage)
      sendCompanionMessage(
        conversations.findWithPet(owner, eventMessage.pet.id)!,
        eventMessage.pet,
        eventMessage.content,
      )
  }

  let currentDay = new Date().getDate()
  /** Sends messages about new events. After midnight, also sends the renewed points to users who are connected. */
  function sendEventMessagesAndNewPoints() {
    if (currentDay !== new Date().getDate()) connections.getUserIds().forEach(answerService.sendPoints)
    currentDay = new Date().getDate()
    return sendEventMessages()
  }
  runPeriodically(CHECK_INTERVAL_MS, { api }, sendEventMessagesAndNewPoints)
  bus.on('control-clock', (at) => void sendEventMessages(at))

  const findConversationsWithPet = (petId: number) =>
    conversations.getAll().filter(({ petIds }) => petIds.includes(petId))

  bus.on('pet-changed', (petId) => {
    for (const conversation of findConversationsWithPet(petId)) {
      const { id: chatId, name, avatar } = conversations.toRecord(conversation)
      const groupMembers = conversations.getMembers(conversation).map(toMember)
      connections.send(conversation.owner, {
        type: 'chat_info_update',
        data: { chatId, name, avatar, groupMembers },
      })
    }
  })
  bus.on('pet-removed', (petId) => {
    for (const conversation of findConversationsWithPet(petId)) {
      const petIds = conversation.petIds.filter((id) => id !== petId)
      if (petIds.length) conversations.update(conversation.id, { petIds })
      else conversations.remove(conversation)
    }
  })
  bus.on('account-deleted', connections.close)

  bus.on('control-chat', ({ userId, points: newPoints, say, next }) => {
    if (newPoints !== undefined) {
      points.set(userId, newPoints)
      answerService.sendPoints(userId)
    }
    if (say) {
      const pet = pets.get(say.petId) ?? refuse(GONE, 'no such pet')
      const conversation = conversations.findWithPet(userId, pet.id) ?? conversations.create(userId, [pet.id], false)
      const { text, times = 1 } = say
      for (let count = 1; count <= times; count++)
        sendCompanionMessage(conversation, pet, times > 1 ? `${text} ${count}` : text)
    }
    if (next) answerService.addTestAnswerPlan(next)
  })
}
