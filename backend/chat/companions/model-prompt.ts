import { MESSAGE_PREVIEWS } from '../../../app/data/general/codes'
import { findPetCategory } from '../../pets/categories'
import type { Pet } from '../../spaces/space-access'
import type { Message } from '../conversations'
import type { ModelMessage } from '../language-model'
import type { Facts } from './facts'
import { getCompanionKind, LINES_BY_KIND } from './kinds'
import type { LinesByTopic } from './line-picker'
import type { MessageTopic } from './message-topics'
import type { MessageAnalysis } from './analyze-message'

/** Maximum number of earlier messages in the prompt. */
export const MAX_PROMPT_MESSAGES = 12
/** Maximum length of an earlier message and of the current one in the prompt, in characters. */
const MAX_TEXT_LENGTH = { previous: 200, current: 1000 }

/**
 * Topics that a language model must not answer, because a wrong answer could do harm or be untrue. The app's own texts
 * contain tested advice and recorded facts.
 */
const TOPICS_NOT_FOR_MODEL: MessageTopic[] = `
picture crisis worried grief help whose worry afraid userIll edible order power who app device points
food drink water warm humid light weight shot doctor groom
`
  .trim()
  .split(/\s/) as MessageTopic[]

/**
 * Whether a language model may write the answer. It may only do so in small talk, or if the message isn't understood.
 */
export const canModelAnswer = (
  { helpTopic, topic, topics, shouldStayWithProblem, lastCrisisMessageId }: MessageAnalysis,
  recentMessages: Message[],
) =>
  (!helpTopic || helpTopic === 'puzzled') &&
  !shouldStayWithProblem &&
  ![topic, ...topics].some((topic) => TOPICS_NOT_FOR_MODEL.includes(topic)) &&
  !recentMessages.some(({ id }) => id === lastCrisisMessageId)

const STYLE_TOPICS: MessageTopic[] = ['hello', 'doing', 'food', 'tired', 'glad', 'love', 'scold', 'other']

const describeCharacter = (pet: Pet, { breed, character, feature }: Facts) => {
  const kindLines: LinesByTopic = LINES_BY_KIND[getCompanionKind(pet)]
  const sampleLines = STYLE_TOPICS.flatMap((topic) => kindLines[topic]?.find((line) => !line.includes('{')) ?? [])
  return [
    `你是${pet.name}（${[findPetCategory(pet.catatoryId)?.name, breed].filter(Boolean).join('，')}）。`,
    character && `你的性格：${character}。`,
    feature && `家里人这样写你：${feature}。`,
    `你说话是这个样子，语气照着学，句子不要照抄：\n${sampleLines.join('\n')}`,
  ]
}

const RULES = `
你在手机上和家里人聊天。用对方的语言，像发消息一样说一到三句短话。不写动作描写，不用星号和标题。
你只会聊天：不能开关设备、喂食、换水，也不能提醒谁。
怎么养、怎么喂、病了怎么办，你都拿不准：请对方换个说法再问一遍，急的事就找兽医。不说任何药的名字和剂量。
如果有谁可能不舒服、受了伤、有危险或者很难过，就不开玩笑，先问清楚出了什么事。`

/**
 * Builds the prompt with which a language model answers as this companion. `ownAnswer` is the answer from the app's own
 * texts.
 */
export function buildPrompt(
  pet: Pet,
  facts: Facts,
  ownAnswer: string,
  recentMessages: Message[],
  userMessage: Message,
): ModelMessage[] {
  const isGroup = recentMessages.some(({ senderType, senderId }) => senderType !== 'USER' && senderId !== pet.id)
  const system = [
    ...describeCharacter(pet, facts),
    RULES.trim(),
    isGroup && '这是群聊：别的伙伴说的话，前面有它们的名字。你只说自己的话，前面不写名字。',
    `这是你自己想到的回答，里面说到的事都是真的，可以用：“${ownAnswer}”\n别的事实和数字你都不知道，不要编。`,
  ]
  const promptMessages: ModelMessage[] = [{ role: 'system', content: system.filter(Boolean).join('\n') }]
  for (const message of [...recentMessages, userMessage]) {
    const { senderType, senderId, senderName, messageType, content } = message
    const isOwn = senderType !== 'USER' && senderId === pet.id
    const role = isOwn ? 'assistant' : 'user'
    const maxLength = message === userMessage ? MAX_TEXT_LENGTH.current : MAX_TEXT_LENGTH.previous
    const text = (MESSAGE_PREVIEWS[messageType] ?? content).slice(0, maxLength)
    const labelledText = isOwn || senderType === 'USER' ? text : `${senderName}：${text}`
    const lastMessage = promptMessages.at(-1)!
    // Some services require that the first message is from the user, and that roles alternate. So messages with the
    // same role are joined.
    if (lastMessage.role === role) lastMessage.content += `\n${labelledText}`
    else if (role === 'user' || lastMessage.role === 'user') promptMessages.push({ role, content: labelledText })
  }
  return promptMessages
}
