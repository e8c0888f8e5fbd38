import { setImmediate } from 'node:timers/promises'
import { type Backend, refuse, GONE } from '../core/area'
import { every } from '../core/every'
import { type Pet, PETS } from '../spaces/space-access'
import type { Answering } from './answering'
import { chatPointsOf } from './chat-points'
import { learnConcerns } from './companions/concerns'
import { unaskedOf } from './companions/unasked'
import type { Connections } from './connections'
import { type Conversation, conversationsOf, memberOf, told } from './conversations'

/** ms between two looks at what has happened. */
const ROUND = 5 * 60_000

/** What happens to pets, points and the calendar, and comes up in chats without anybody asking. */
export function followNews({ api, store, bus }: Backend, connections: Connections, answers: Answering) {
  const pets = store.open(PETS)
  const conversations = conversationsOf(store)
  const points = chatPointsOf(store)

  function sayUnasked(conversation: Conversation, pet: Pet, content: string) {
    const message = conversations.say(conversation, {
      content,
      messageType: 'TEXT',
      senderType: 'PET',
      senderId: pet.id,
      senderName: pet.name,
    })
    connections.send(pet.owner, { type: 'chat_message', data: told(message) })
  }

  /** Companions write by themselves when something has happened. */
  async function lookAround(now = Date.now()) {
    await learnConcerns()
    for (const owner of new Set(conversations.all().map((one) => one.owner))) {
      store.run(() => sayNews(owner, now))
      // Whoever has many pets keeps nobody waiting.
      await setImmediate()
    }
  }
  function sayNews(owner: number, now: number) {
    const alone = conversations.of(owner).filter(({ isGroup }) => !isGroup)
    const news = unaskedOf(store, owner, alone.flatMap(conversations.membersOf), now)
    if (news) sayUnasked(conversations.withPet(owner, news.pet.id)!, news.pet, news.content)
  }

  // A new day brings new points, also to those who stay connected over midnight.
  let day = new Date().getDate()
  every(ROUND, { api }, () => {
    if (day !== new Date().getDate()) connections.users().forEach(answers.tellPoints)
    day = new Date().getDate()
    return lookAround()
  })
  bus.on('control-clock', (at) => void lookAround(at))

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
      answers.tellPoints(userId)
    }
    if (say) {
      const pet = pets.get(say.petId) ?? refuse(GONE, 'no such pet')
      const conversation = conversations.withPet(userId, pet.id) ?? conversations.start(userId, [pet.id], false)
      const { text, times = 1 } = say
      for (let count = 1; count <= times; count++) sayUnasked(conversation, pet, times > 1 ? `${text} ${count}` : text)
    }
    if (next) answers.plan(next)
  })
}
