import { defineTable, type Store } from '../../core/store'
import { GROWTH_RECORDS } from '../../pets/growth'
import type { Pet } from '../../spaces/space-access'
import { createConversationAccess } from '../conversations'
import { classifyMessage } from './help-topics'
import { type Facts, getPetFacts } from './facts'
import { getCompanionKind, LINES_BY_KIND } from './kinds'
import { type LinesByTopic, createLinePicker } from './line-picker'
import type { MessageTopic } from './message-topics'
import { DEATH_PATTERN, isAboutOtherPerson } from './word-patterns'
import { COMMON_LINES } from './texts/talk'
import { maskPetNames } from './analyze-message'

/**
 * Events about which a companion has already written, so that it writes only once about each. `day` is the day of the
 * message. It is empty if no message was sent, because the pet has died.
 */
const MENTIONED_EVENTS = defineTable<{ id: string; owner: number; day: string }>('chat-events', undefined, {
  maxRecords: 200,
  limitPer: 'owner',
})

/** Hours of the day between which companions write by themselves, so that they wake nobody. */
const DAYTIME = { from: 9, to: 21 }

const ANNIVERSARY_DAYS = ['100', '365', '730', '1000', '1095', '1460', '1825', '2000', '3000']
const DAY = 24 * 3_600_000
/** Number of days after which a pet needs the same treatment again. */
const DEWORMING_INTERVAL_DAYS = 90
const VACCINATION_INTERVAL_DAYS = 365

/**
 * Returns the current events of a pet, such as its birthday, the most urgent first. The companion writes a text about
 * `eventName` and then a remark on `topic`. `occasion` is a date that is different each time the event happens, so that
 * the companion writes only once about it.
 */
function findPetEvents(facts: Facts, now: number): [eventName: string, topic: MessageTopic, occasion: string][] {
  const day = new Date(now).toDateString()
  /** Returns the date of the last treatment. It identifies the reminder of the next one, which is sent only once. */
  const getTreatmentDate = (daysAgo = '0') => new Date(now - Number(daysAgo) * DAY).toDateString()
  const events: [boolean, string, MessageTopic, string][] = [
    [!!facts.tempHigh, 'hot', 'warm', day],
    [!!facts.tempLow, 'cold', 'warm', day],
    [!!facts.tdsHigh, 'tds', 'water', day],
    [!!facts.birthdayToday, 'birthday', 'food', day],
    [ANNIVERSARY_DAYS.includes(facts.homeDays ?? ''), 'home', 'love', day],
    [!!facts.nextVisit, 'visit', 'doctor', facts.nextVisit ?? ''],
    [Number(facts.dewormed) >= DEWORMING_INTERVAL_DAYS, 'deworm', 'shot', getTreatmentDate(facts.dewormed)],
    [Number(facts.vaccinated) >= VACCINATION_INTERVAL_DAYS, 'vaccine', 'shot', getTreatmentDate(facts.vaccinated)],
  ]
  return events.filter(([hasHappened]) => hasHappened).map(([, ...event]) => event)
}

/**
 * Whether the owner has written to the companion that the pet has died. If there is a growth record from after that
 * message, the pet is alive. Records of the type `moment` don't count, because people also write them in memory of a
 * pet.
 */
function hasDied(store: Store, pet: Pet): boolean {
  const { findConversationWithPet, getMessages } = createConversationAccess(store)
  const conversation = findConversationWithPet(pet.owner, pet.id)
  const deathMessage =
    conversation &&
    getMessages(conversation).findLast(
      ({ senderType, messageType, content }) =>
        senderType === 'USER' &&
        messageType === 'TEXT' &&
        DEATH_PATTERN.test(content) &&
        !isAboutOtherPerson(maskPetNames(content, [pet])) &&
        // `chilled` means that it was found cold and stiff. Some pets survive that.
        ['grief', 'chilled'].includes(
          classifyMessage(maskPetNames(content, [pet]), [getCompanionKind(pet)]).helpTopic ?? '',
        ),
    )
  if (!deathMessage) return false
  const records = store.open(GROWTH_RECORDS).where('petId', pet.id)
  return !records.some((record) => record.createTime > deathMessage.sendTime && record.eventTypeCode !== 'moment')
}

/**
 * Creates a message about an event, which a companion sends by itself. There is at most one a day for each user, and
 * none at night.
 */
export function createMessageAboutPetEvent(
  store: Store,
  owner: number,
  pets: Pet[],
  now: number,
): { pet: Pet; content: string } | undefined {
  const mentionedEvents = store.open(MENTIONED_EVENTS)
  const day = new Date(now).toDateString()
  const hour = new Date(now).getHours()
  if (hour < DAYTIME.from || hour >= DAYTIME.to) return undefined
  if (mentionedEvents.where('owner', owner).some((event) => event.day === day)) return undefined
  for (const pet of pets) {
    const facts = getPetFacts(store, pet, now)
    const kindLines: LinesByTopic = LINES_BY_KIND[getCompanionKind(pet)]
    for (const [eventName, topic, occasion] of findPetEvents(facts, now)) {
      const id = `${pet.id}-${eventName}-${occasion}`
      const linePicker = createLinePicker(facts, [])
      const eventText = mentionedEvents.get(id) ? undefined : linePicker.pickRandom(COMMON_LINES[`event-${eventName}`])
      if (!eventText) continue
      const isSilent = hasDied(store, pet)
      mentionedEvents.add({ id, owner, day: isSilent ? '' : day })
      if (isSilent) continue
      return { pet, content: eventText + (linePicker.pickRandom(kindLines[topic]) ?? '') }
    }
  }
  return undefined
}
