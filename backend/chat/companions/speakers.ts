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

/** Nobody puts in a joke. */
const SERIOUS: Matter[] = [
  'crisis',
  'grief',
  'worried',
  'worry',
  'afraid',
  'sad',
  'help',
  'userIll',
  'whose',
  'puzzled',
]

/** Whoever is named answers, else whom the matter concerns; at most one other adds to it. */
export function speakersOf(members: Pet[], text: string, { matters, concern, isOvershadowed }: Talk) {
  if (members.length <= 1) return members.map((pet) => ({ pet, isAdding: false }))
  const isSerious = isOvershadowed || SERIOUS.includes(matters[0]!)
  const named = members
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => text.indexOf(a.name) - text.indexOf(b.name))
  if (named.length > 1) return named.slice(0, 2).map((pet) => ({ pet, isAdding: false }))
  const called = members.filter((pet) => CALLED[kindOf(pet)].test(text))
  const kinds = matters.flatMap((matter) => CONCERNED[matter] ?? [])
  const concerned = kinds.flatMap((kind) => members.filter((pet) => kindOf(pet) === kind))
  const isAble = (pet: Pet) => !concern || canHave(kindOf(pet), concern)
  const anybody = members[Math.floor(Math.random() * members.length)]!
  const likely = [...named, ...called, ...concerned, anybody]
  const first = likely.find(isAble) ?? members.find(isAble) ?? likely[0]!
  const others = members.filter((pet) => pet !== first)
  const addsSomebody = !isSerious && (/你们|大家|都/.test(text) || (!named.length && Math.random() < 0.5))
  return [
    { pet: first, isAdding: false },
    ...(addsSomebody ? [{ pet: others[Math.floor(Math.random() * others.length)]!, isAdding: true }] : []),
  ]
}
