import { setImmediate } from 'node:timers/promises'
import { type Backend, refuse, GONE } from '../core/routes'
import { runPeriodically } from '../core/run-periodically'
import { type Pet, PETS } from '../spaces/space-access'
import type { AnswerService } from './answer-service'
import { createChatPoints } from './chat-points'
import { trainTopicClassifiers } from './companions/help-topics'
import { createMessageAboutPetEvent } from './companions/event-messages'
import type { Connections } from './connections'
import { type Conversation, createConversationAccess, toConversationMember, toMessageRecord } from './conversations'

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
    connections.sendFrames(pet.owner, { type: 'chat_message', data: toMessageRecord(message) })
  }

  /** Lets companions write about new events such as birthdays, at most one message for each user. */
  async function sendMessagesAboutPetEvents(now = Date.now()) {
    await trainTopicClassifiers()
    for (const owner of new Set(conversations.getAllConversations().map((conversation) => conversation.owner))) {
      store.runTransaction(() => sendMessageAboutPetEvent(owner, now))
      // Lets waiting requests run in between, because a user with many pets takes long.
      await setImmediate()
    }
  }
  function sendMessageAboutPetEvent(owner: number, now: number) {
    const singleConversations = conversations.getConversationsByUser(owner).filter(({ isGroup }) => !isGroup)
    const eventMessage = createMessageAboutPetEvent(
      store,
      owner,
      singleConversations.flatMap(conversations.getMembers),
      now,
    )
    if (eventMessage)
      sendCompanionMessage(
        conversations.findConversationWithPet(owner, eventMessage.pet.id)!,
        eventMessage.pet,
        eventMessage.content,
      )
  }

  let currentDay = new Date().getDate()
  /** Sends messages about new events. After midnight, also sends the renewed points to users who are connected. */
  function sendPetEventsAndNewPoints() {
    if (currentDay !== new Date().getDate()) connections.getUserIds().forEach(answerService.sendRemainingPoints)
    currentDay = new Date().getDate()
    return sendMessagesAboutPetEvents()
  }
  runPeriodically(CHECK_INTERVAL_MS, { api }, sendPetEventsAndNewPoints)
  bus.on('control-clock', (at) => void sendMessagesAboutPetEvents(at))

  const findConversationsWithPet = (petId: number) =>
    conversations.getAllConversations().filter(({ petIds }) => petIds.includes(petId))

  function sendChangedConversations(petId: number) {
    for (const conversation of findConversationsWithPet(petId)) {
      const { id: chatId, name, avatar } = conversations.toConversationRecord(conversation)
      const groupMembers = conversations.getMembers(conversation).map(toConversationMember)
      connections.sendFrames(conversation.owner, {
        type: 'chat_info_update',
        data: { chatId, name, avatar, groupMembers },
      })
    }
  }

  function removePetFromConversations(petId: number) {
    for (const conversation of findConversationsWithPet(petId)) {
      const petIds = conversation.petIds.filter((id) => id !== petId)
      if (petIds.length) conversations.update(conversation.id, { petIds })
      else conversations.remove(conversation)
    }
  }

  bus.on('pet-changed', sendChangedConversations)
  bus.on('pet-removed', removePetFromConversations)
  bus.on('account-deleted', connections.closeSockets)

  bus.on('control-chat', ({ userId, points: newPoints, say, next }) => {
    if (newPoints !== undefined) {
      points.setPoints(userId, newPoints)
      answerService.sendRemainingPoints(userId)
    }
    if (say) {
      const pet = pets.get(say.petId) ?? refuse(GONE, 'no such pet')
      const conversation =
        conversations.findConversationWithPet(userId, pet.id) ??
        conversations.createConversation(userId, [pet.id], false)
      const { text, times = 1 } = say
      for (let count = 1; count <= times; count++)
        sendCompanionMessage(conversation, pet, times > 1 ? `${text} ${count}` : text)
    }
    if (next) answerService.planTestAnswer(next)
  })
}
