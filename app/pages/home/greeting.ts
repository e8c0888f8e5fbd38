import { splitCharacters } from '../../data/general/characters'

const MAX_NAME_LENGTH = 6

/** Each greeting with the hour at which it begins. */
const GREETINGS: [hour: number, word: string][] = [
  [22, '该睡了'],
  [18, '晚上好'],
  [14, '下午好'],
  [11, '中午好'],
  [6, '早上好'],
  [0, '该睡了'],
]

/** Returns a greeting for the time of day, with the user's name if there is one. Long names are cut off. */
export function formatGreeting(name: string, hour = new Date().getHours()): string {
  const word = GREETINGS.find(([from]) => hour >= from)![1]
  if (!name) return word
  const characters = splitCharacters(name)
  return `${word}，${characters.length > MAX_NAME_LENGTH ? `${characters.slice(0, MAX_NAME_LENGTH).join('')}...` : name}`
}
