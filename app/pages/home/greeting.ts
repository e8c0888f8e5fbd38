import { splitCharacters } from '../../data/general/characters'

const LONGEST_NAME = 6

/** Hours from which on each word holds. */
const WORDS: [hour: number, word: string][] = [
  [22, '该睡了'],
  [18, '晚上好'],
  [14, '下午好'],
  [11, '中午好'],
  [6, '早上好'],
  [0, '该睡了'],
]

export function greet(name: string, hour = new Date().getHours()): string {
  const word = WORDS.find(([from]) => hour >= from)![1]
  if (!name) return word
  const characters = splitCharacters(name)
  return `${word}，${characters.length > LONGEST_NAME ? `${characters.slice(0, LONGEST_NAME).join('')}...` : name}`
}
