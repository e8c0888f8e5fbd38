import { defineTable, type Store } from '../../core/store'
import { RECORDS } from '../../pets/growth'
import type { Pet } from '../../spaces/space-access'
import { conversationsOf } from '../conversations'
import { concernIn } from './concerns'
import { type Facts, factsOf } from './facts'
import { kindOf, VOICES } from './kinds'
import { type Lines, speaker } from './lines'
import type { Matter } from './matters'
import { GONE, isOfSomebody } from './signs'
import { SHARED } from './texts/talk'
import { withoutNames } from './understanding'

/** What companions have written about by themselves, so that each thing is told once. */
const TOLD = defineTable<{ id: string; owner: number; day: string }>('chat-events', undefined, {
  keep: 200,
  keepBy: 'owner',
})

/** Nobody is woken by a fish. */
const DAYTIME = { from: 9, to: 21 }

const ANNIVERSARIES = ['100', '365', '730', '1000', '1095', '1460', '1825', '2000', '3000']
const DAY = 24 * 3_600_000
/** Days after which it is due again. */
const DEWORMING = 90
const VACCINATION = 365

/**
 * What has really happened, the most pressing first: the topic of its lines, what a companion thinks of then, and what
 * tells it from the next time.
 */
function eventsOf(facts: Facts, now: number): [topic: string, matter: Matter, time: string][] {
  const day = new Date(now).toDateString()
  /** The day of the last time, so that each time is followed by one reminder. */
  const dayBefore = (days = '0') => new Date(now - Number(days) * DAY).toDateString()
  const events: [boolean, string, Matter, string][] = [
    [!!facts.tempHigh, 'hot', 'warm', day],
    [!!facts.tempLow, 'cold', 'warm', day],
    [!!facts.tdsHigh, 'tds', 'water', day],
    [!!facts.birthdayToday, 'birthday', 'food', day],
    [ANNIVERSARIES.includes(facts.homeDays ?? ''), 'home', 'love', day],
    [!!facts.nextVisit, 'visit', 'doctor', facts.nextVisit ?? ''],
    [Number(facts.dewormed) >= DEWORMING, 'deworm', 'shot', dayBefore(facts.dewormed)],
    [Number(facts.vaccinated) >= VACCINATION, 'vaccine', 'shot', dayBefore(facts.vaccinated)],
  ]
  return events.filter(([happens]) => happens).map(([, ...event]) => event)
}

/**
 * Whether its owner has told it of its death. Whatever has been written down of it since says that it lives, but for
 * what one writes in memory.
 */
function isMourned(store: Store, pet: Pet): boolean {
  const { withPet, messagesOf } = conversationsOf(store)
  const conversation = withPet(pet.owner, pet.id)
  const farewell =
    conversation &&
    messagesOf(conversation).findLast(
      ({ senderType, messageType, content }) =>
        senderType === 'USER' &&
        messageType === 'TEXT' &&
        GONE.test(content) &&
        !isOfSomebody(withoutNames(content, [pet])) &&
        // Or it was found stiff, which some survive.
        ['grief', 'chilled'].includes(concernIn(withoutNames(content, [pet]), [kindOf(pet)]).concern ?? ''),
    )
  if (!farewell) return false
  const records = store.open(RECORDS).where('petId', pet.id)
  return !records.some((one) => one.createTime > farewell.sendTime && one.eventTypeCode !== 'moment')
}

/** What one of a user's companions wants to say by itself: at most one thing a day, and never at night. */
export function unaskedOf(
  store: Store,
  owner: number,
  pets: Pet[],
  now: number,
): { pet: Pet; content: string } | undefined {
  const told = store.open(TOLD)
  const day = new Date(now).toDateString()
  const hour = new Date(now).getHours()
  if (hour < DAYTIME.from || hour >= DAYTIME.to) return undefined
  if (told.where('owner', owner).some((one) => one.day === day)) return undefined
  for (const pet of pets) {
    const facts = factsOf(store, pet, now)
    const voice: Lines = VOICES[kindOf(pet)]
    for (const [topic, matter, time] of eventsOf(facts, now)) {
      const id = `${pet.id}-${topic}-${time}`
      const speak = speaker(facts, [])
      const news = told.get(id) ? undefined : speak.any(SHARED[`event-${topic}`])
      if (!news) continue
      const isSilent = isMourned(store, pet)
      told.add({ id, owner, day: isSilent ? '' : day })
      if (isSilent) continue
      return { pet, content: news + (speak.any(voice[matter]) ?? '') }
    }
  }
  return undefined
}
