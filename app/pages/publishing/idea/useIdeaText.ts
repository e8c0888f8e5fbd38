import { computed, nextTick, ref, type Ref } from 'vue'
import { showToast } from '../../../shell/overlays'
import type { TopicOption } from '../TopicSelector.vue'
import {
  removePartlyDeletedTopics,
  replaceRange,
  getLengthWithoutTopics,
  findTypedTopic,
  findTopics,
  removeTopicFromText,
} from './topic-text'

const MAX_LENGTH = 150
const MAX_TOPICS = 5

/**
 * Holds the text of an idea, finds the topics in it, and limits its length. `field` is the text area in which the user
 * writes it.
 */
export function useIdeaText(field: Ref<HTMLTextAreaElement | null | undefined>) {
  const content = ref('')
  /**
   * The text after the last complete change. Some keyboards compose a character from several letters. Until it is
   * complete, `content` already contains these letters, but `lastContent` doesn't.
   */
  let lastContent = ''
  /** The topic that the user is typing, or null. */
  const typedTopic = ref<ReturnType<typeof findTypedTopic>>(null)

  const tags = computed(() => findTopics(content.value))
  /** The topics without the one that the user is still typing. */
  const finishedTags = computed(() => {
    const { from, to } = typedTopic.value ?? { from: 0, to: 0 }
    return findTopics(`${content.value.slice(0, from)} ${content.value.slice(to)}`)
  })

  function setText(text: string): void {
    content.value = lastContent = text
  }
  async function setTextAndCaret({ text, caret }: { text: string; caret: number }): Promise<void> {
    setText(text)
    typedTopic.value = null
    await nextTick()
    field.value?.focus({ preventScroll: true })
    field.value?.setSelectionRange(caret, caret)
  }

  /**
   * Returns the text after a change by the user, adapted to the limits: the rest of a partly deleted topic is removed,
   * and text that is too long is not added.
   */
  function correctTypedText(textBefore: string, text: string, caret: number) {
    if (text.length < textBefore.length) ({ text, caret } = removePartlyDeletedTopics(textBefore, text, caret))
    const length = getLengthWithoutTopics(text)
    if (length > MAX_LENGTH) {
      showToast({ title: `最多只能输入${MAX_LENGTH}字（不含话题标签）`, duration: 1500 })
      return { text: textBefore, caret: Math.max(0, caret - (text.length - textBefore.length)) }
    }
    if (length === MAX_LENGTH) showToast({ title: `已达到${MAX_LENGTH}字上限`, duration: 1500 })
    if (text.length <= MAX_LENGTH) return { text, caret }
    showToast({ title: `正文连同话题最多${MAX_LENGTH}字`, duration: 1500 })
    let changeStart = 0
    while (changeStart < caret && text[changeStart] === textBefore[changeStart]) changeStart++
    return replaceRange(text, changeStart, caret, text.slice(changeStart, caret), MAX_LENGTH)
  }

  function onContentInput(event: Event): void {
    const area = event.target as HTMLTextAreaElement
    // Characters that the keyboard is still composing are shown, but not checked yet.
    content.value = area.value
    if ((event as InputEvent).isComposing || area.value === lastContent) return
    const { text, caret } = correctTypedText(lastContent, area.value, area.selectionStart)
    if (text !== area.value) {
      area.value = text
      area.setSelectionRange(caret, caret)
    }
    setText(text)
    typedTopic.value = findTypedTopic(text, caret)
  }

  /** Shows a toast and returns true if the text has reached its maximum length. */
  function warnIfTextIsFull(): boolean {
    const isFull = content.value.length >= MAX_LENGTH
    if (isFull) showToast({ title: `已达到${MAX_LENGTH}字上限`, duration: 1500 })
    return isFull
  }

  async function addTopic(): Promise<void> {
    if (finishedTags.value.length >= MAX_TOPICS) return showToast({ title: `最多只能添加${MAX_TOPICS}个标签` })
    const end = content.value.length
    if (typedTopic.value?.to === end && !typedTopic.value.word) return field.value?.focus()
    if (warnIfTextIsFull()) return
    await setTextAndCaret({ text: `${content.value}#`, caret: end + 1 })
    typedTopic.value = findTypedTopic(content.value, end + 1)
  }
  function selectTopic({ name }: TopicOption): void {
    const { from, to } = typedTopic.value!
    void setTextAndCaret(replaceRange(content.value, from, to, `${name} `, MAX_LENGTH))
  }
  function removeTopic(topicName: string): void {
    setText(removeTopicFromText(content.value, topicName))
    typedTopic.value = null
  }

  function selectEmoji(emoji: string): void {
    const end = content.value.length
    if (!warnIfTextIsFull()) setText(replaceRange(content.value, end, end, emoji, MAX_LENGTH).text)
  }

  return {
    content,
    tags,
    finishedTags,
    typedTopic,
    maxLength: MAX_LENGTH,
    setText,
    onContentInput,
    addTopic,
    selectTopic,
    removeTopic,
    selectEmoji,
  }
}
