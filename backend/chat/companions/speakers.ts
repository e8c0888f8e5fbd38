import type { Pet } from '../../spaces/space-access'
import { canHave } from './concerns'
import { CALLED, type Kind, kindOf } from './kinds'
import type { Matter } from './matters'
import type { Talk } from './understanding'

/** Whose business a matter is, the likeliest first. */
const CONCERNED: Partial<Record<Matter, Kind[]>> = {
  help: ['cat', 'dog', 'rabbit', 'fish'],
  food: ['cat', 'dog', 'hamster', 'fish'],
  water: ['fish', 'shrimp', 'turtle', 'lotus', 'leaf', 'flower'],
  power: ['fish', 'shrimp', 'snail', 'gecko', 'lizard', 'turtle'],
  drink: ['cat', 'dog'],
  warm: ['gecko', 'lizard', 'turtle', 'fish'],
  humid: ['gecko', 'leaf'],
  light: ['flower', 'leaf', 'succulent', 'lizard'],
  sleep: ['cat', 'gecko'],
  night: ['gecko', 'hamster'],
  walk: ['dog'],
  play: ['dog', 'cat'],
  naughty: ['cat', 'dog', 'rabbit'],
  shot: ['dog', 'cat'],
  groom: ['cat', 'dog'],
  grow: ['leaf', 'flower'],
  sad: ['dog', 'cat'],
  home: ['dog'],
  joke: ['bird', 'cat'],
}

/** Matters to which no second companion adds a joke. */
const SERIOUS: Matter[] = [
  'crisis',
  'grief',
  'worried',
  'worry',
  'afraid',
  'sad',
  'help',
  'edible',
  'userIll',
  'whose',
  'puzzled',
]

/**
 * Chooses who answers a message: the companions it names, else the one it concerns. Sometimes a second one adds a joke,
 * but never to something serious. There the last speaker goes on, because first aid differs between a cat and a fish.
 */
export function speakersOf(members: Pet[], text: string, talk: Talk, lastSpeaker?: Pet) {
  if (members.length <= 1) return members.map((pet) => ({ pet, isAdding: false }))
  const { matter, matters, lastMatters, concern, shadow, isFollowUp, isOvershadowed } = talk
  const isSerious = isOvershadowed || SERIOUS.includes(matter)
  const isContinued = isFollowUp || (isSerious && !!shadow)
  const named = members
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => text.indexOf(a.name) - text.indexOf(b.name))
  if (named.length > 1) return named.slice(0, 2).map((pet) => ({ pet, isAdding: false }))
  const called = members.filter((pet) => CALLED[kindOf(pet)].test(text))
  const kinds = matters.flatMap((matter) => CONCERNED[matter] ?? [])
  const concerned = kinds.flatMap((kind) => members.filter((pet) => kindOf(pet) === kind))
  const isAble = (pet: Pet) => !concern || canHave(kindOf(pet), concern)
  const anybody = members[Math.floor(Math.random() * members.length)]!
  const likely = [...named, ...called, ...(isContinued && lastSpeaker ? [lastSpeaker] : []), ...concerned, anybody]
  const first = likely.find(isAble) ?? members.find(isAble) ?? likely[0]!
  const others = members.filter((pet) => pet !== first)
  // "I'm off to the vet" is no small talk either.
  const isJokeFine = !isSerious && !SERIOUS.includes(lastMatters[0]!)
  const addsSomebody = isJokeFine && (/你们|大家|都/.test(text) || (!named.length && Math.random() < 0.5))
  return [
    { pet: first, isAdding: false },
    ...(addsSomebody ? [{ pet: others[Math.floor(Math.random() * others.length)]!, isAdding: true }] : []),
  ]
}
