import { MESSAGE_PREVIEWS } from '../../../app/data/general/codes'
import { categoryOf } from '../../pets/categories'
import type { Pet } from '../../spaces/space-access'
import type { Message } from '../conversations'
import type { Turn } from '../language-model'
import type { Facts } from './facts'
import { kindOf, VOICES } from './kinds'
import type { Lines } from './lines'
import type { Matter } from './matters'
import type { Talk } from './understanding'

/** So many messages back a language model is told what was said. */
export const LATELY = 12
/** Characters of what was said before, and of what is to be answered. */
const LONGEST = { earlier: 200, last: 1000 }

/** Here a wrong word may do harm, or claim what has not happened: our own texts know what is recorded, and what to do. */
const OURS: Matter[] = `
picture crisis worried grief help whose worry afraid userIll edible order power who app device points
food drink water warm humid light weight shot doctor groom
`
  .trim()
  .split(/\s/) as Matter[]

/** Whether a language model may answer: only in small talk, or where nobody knows what is meant. */
export const isSmallTalk = ({ concern, matter, matters, isOvershadowed, alarm }: Talk, lately: Message[]) =>
  (!concern || concern === 'puzzled') &&
  !isOvershadowed &&
  ![matter, ...matters].some((one) => OURS.includes(one)) &&
  !lately.some(({ id }) => id === alarm)

const MANNER: Matter[] = ['hello', 'doing', 'food', 'tired', 'glad', 'love', 'scold', 'other']

const characterOf = (pet: Pet, { breed, character, feature }: Facts) => {
  const voice: Lines = VOICES[kindOf(pet)]
  const lines = MANNER.flatMap((matter) => voice[matter]?.find((line) => !line.includes('{')) ?? [])
  return [
    `你是${pet.name}（${[categoryOf(pet.catatoryId)?.name, breed].filter(Boolean).join('，')}）。`,
    character && `你的性格：${character}。`,
    feature && `家里人这样写你：${feature}。`,
    `你说话是这个样子，语气照着学，句子不要照抄：\n${lines.join('\n')}`,
  ]
}

const RULES = `
你在手机上和家里人聊天。用对方的语言，像发消息一样说一到三句短话。不写动作描写，不用星号和标题。
你只会聊天：不能开关设备、喂食、换水，也不能提醒谁。
怎么养、怎么喂、病了怎么办，你都拿不准：请对方换个说法再问一遍，急的事就找兽医。不说任何药的名字和剂量。
如果有谁可能不舒服、受了伤、有危险或者很难过，就不开玩笑，先问清楚出了什么事。`

/** What a language model is told so that it speaks in a companion's place. `answer` is what our own texts would say. */
export function briefing(pet: Pet, facts: Facts, answer: string, lately: Message[], question: Message): Turn[] {
  const isGroup = lately.some(({ senderType, senderId }) => senderType !== 'USER' && senderId !== pet.id)
  const system = [
    ...characterOf(pet, facts),
    RULES.trim(),
    isGroup && '这是群聊：别的伙伴说的话，前面有它们的名字。你只说自己的话，前面不写名字。',
    `这是你自己想到的回答，里面说到的事都是真的，可以用：“${answer}”\n别的事实和数字你都不知道，不要编。`,
  ]
  const turns: Turn[] = [{ role: 'system', content: system.filter(Boolean).join('\n') }]
  for (const message of [...lately, question]) {
    const { senderType, senderId, senderName, messageType, content } = message
    const isOwn = senderType !== 'USER' && senderId === pet.id
    const role = isOwn ? 'assistant' : 'user'
    const length = message === question ? LONGEST.last : LONGEST.earlier
    const text = (MESSAGE_PREVIEWS[messageType] ?? content).slice(0, length)
    const said = isOwn || senderType === 'USER' ? text : `${senderName}：${text}`
    const last = turns.at(-1)!
    // Some services insist that the user begins, and that both take turns.
    if (last.role === role) last.content += `\n${said}`
    else if (role === 'user' || last.role === 'user') turns.push({ role, content: said })
  }
  return turns
}
