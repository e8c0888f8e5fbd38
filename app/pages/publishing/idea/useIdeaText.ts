import { computed, nextTick, ref, type Ref } from 'vue'
import { showToast } from '../../../shell/overlays'
import type { TopicOption } from '../TopicSelector.vue'
import { afterDeletion, insert, lengthWithoutTopics, topicBefore, topicsIn, withoutTopic } from './topic-text'

const LONGEST = 150
const MOST_TOPICS = 5

/** The text of an idea with the topics in it. `field` is where the user writes it. */
export function useIdeaText(field: Ref<HTMLTextAreaElement | null | undefined>) {
  const content = ref('')
  /** The text before what is being typed, which some keyboards first compose. */
  let lastContent = ''
  /** The topic that is being looked for. */
  const typed = ref<ReturnType<typeof topicBefore>>(null)

  const tags = computed(() => topicsIn(content.value))
  /** Without the one that is still being typed. */
  const finishedTags = computed(() => {
    const { from, to } = typed.value ?? { from: 0, to: 0 }
    return topicsIn(`${content.value.slice(0, from)} ${content.value.slice(to)}`)
  })

  function show(text: string): void {
    content.value = lastContent = text
  }
  async function write({ text, caret }: { text: string; caret: number }): Promise<void> {
    show(text)
    typed.value = null
    await nextTick()
    field.value?.focus({ preventScroll: true })
    field.value?.setSelectionRange(caret, caret)
  }

  /** The text as the limits want it, after the user has changed it. */
  function settle(before: string, text: string, caret: number) {
    if (text.length < before.length) ({ text, caret } = afterDeletion(before, text, caret))
    const length = lengthWithoutTopics(text)
    if (length > LONGEST) {
      showToast({ title: `最多只能输入${LONGEST}字（不含话题标签）`, duration: 1500 })
      return { text: before, caret: Math.max(0, caret - (text.length - before.length)) }
    }
    if (length === LONGEST) showToast({ title: `已达到${LONGEST}字上限`, duration: 1500 })
    if (text.length <= LONGEST) return { text, caret }
    showToast({ title: `正文连同话题最多${LONGEST}字`, duration: 1500 })
    let same = 0
    while (same < caret && text[same] === before[same]) same++
    return insert(text, same, caret, text.slice(same, caret), LONGEST)
  }

  function onContentInput(event: Event): void {
    const area = event.target as HTMLTextAreaElement
    // What is being composed is seen, but not yet judged.
    content.value = area.value
    if ((event as InputEvent).isComposing || area.value === lastContent) return
    const { text, caret } = settle(lastContent, area.value, area.selectionStart)
    if (text !== area.value) {
      area.value = text
      area.setSelectionRange(caret, caret)
    }
    show(text)
    typed.value = topicBefore(text, caret)
  }

  /** True when there is no room for even one character more. */
  function isFull(): boolean {
    const isFull = content.value.length >= LONGEST
    if (isFull) showToast({ title: `已达到${LONGEST}字上限`, duration: 1500 })
    return isFull
  }

  async function addTopic(): Promise<void> {
    if (finishedTags.value.length >= MOST_TOPICS) return showToast({ title: `最多只能添加${MOST_TOPICS}个标签` })
    const end = content.value.length
    if (typed.value?.to === end && !typed.value.word) return field.value?.focus()
    if (isFull()) return
    await write({ text: `${content.value}#`, caret: end + 1 })
    typed.value = topicBefore(content.value, end + 1)
  }
  function selectTopic({ name }: TopicOption): void {
    const { from, to } = typed.value!
    void write(insert(content.value, from, to, `${name} `, LONGEST))
  }
  function removeTopic(tag: string): void {
    show(withoutTopic(content.value, tag))
    typed.value = null
  }

  function selectEmoji(emoji: string): void {
    const end = content.value.length
    if (!isFull()) show(insert(content.value, end, end, emoji, LONGEST).text)
  }

  return {
    content,
    tags,
    finishedTags,
    typed,
    longest: LONGEST,
    show,
    onContentInput,
    addTopic,
    selectTopic,
    removeTopic,
    selectEmoji,
  }
}
