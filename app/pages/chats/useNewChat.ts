import { computed, ref } from 'vue'
import { getDataOrShowError } from '../../composables/send-or-show-error'
import { putChatFirst, toChatListItem } from '../../data/chat/chat-list'
import {
  getConversation,
  startConversation,
  startGroupConversation,
  type ConversationRecord,
} from '../../data/chat/conversation'
import type { PetRecord } from '../../data/pets/pet'
import { chatCache, type ChatListItem, type ChatMember } from '../../services/chat-cache'
import { fillPath } from '../../services/fill-path'
import type { ApiResponse } from '../../services/reply'
import { oneAtATime } from '../../services/one-at-a-time'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { redirectTo } from '../../shell/page-stack'

const FEWEST = 2
const MOST = 20
/** Names of more members than this are not all told. */
const NAMED = 3

function groupName(members: ChatMember[]): string {
  const names = members.map(({ username }) => username)
  return names.length > NAMED ? `${names[0]}、${names[1]}等${names.length}只宠物` : names.join('、')
}

/** Begins a chat with one pet, or with several that are picked first. The chat page takes this one's place. */
export function useNewChat() {
  const page = usePage()
  /** The pet whose chat is being made. */
  const actionPetId = ref<PetRecord['id'] | null>(null)
  const selectedPets = ref<PetRecord[]>([])

  type Creation = [
    create: () => Promise<ApiResponse<number>>,
    texts: [loading: string, failed: string],
    name: (told: ConversationRecord, members: ChatMember[]) => Partial<ChatListItem>,
  ]
  const { run: make, isRunning: isBusy } = oneAtATime(async (...[create, [loading, failed], name]: Creation) => {
    const id = await getDataOrShowError(create, { loading, failed })
    // From here on there is a chat that the list does not know.
    if (id) chatCache.removeSyncTime()
    const told = id && (await getDataOrShowError(() => getConversation(id), { loading, failed: '获取会话详情失败' }))
    if (told) {
      const row = toChatListItem(told)
      const isNew = !told.lastMessageContent
      const begun = { timestamp: Date.now(), lastTime: '刚刚' }
      putChatFirst({ ...row, ...(isNew && begun), ...name(told, row.groupMembers) })
    }
    return told && { chatId: id, chatType: told.conversationType === 'GROUP' ? 'group' : 'single' }
  })

  async function begin(query: object, ...creation: Creation) {
    const chat = await make(...creation)
    if (chat && page?.isShown) await redirectTo(fillPath('/pagesF/message/chat', { ...chat, ...query }))
  }

  return {
    actionPetId,
    selectedPets,
    isPetSelected: computed(() => new Set(selectedPets.value.map(({ id }) => id))),

    async selectPet(pet: PetRecord) {
      if (isBusy.value) return
      actionPetId.value = pet.id
      await begin(
        { petId: pet.id },
        () => startConversation(pet.id),
        ['创建会话中...', '创建会话失败'],
        (told, members) =>
          told.conversationType === 'GROUP'
            ? { name: groupName(members), avatar: members[0]?.avatar ?? '' }
            : { name: pet.name, avatar: pet.avatar || told.avatar || '', singlePetId: pet.id },
      )
      actionPetId.value = null
    },

    togglePet(pet: PetRecord) {
      const others = selectedPets.value.filter(({ id }) => id !== pet.id)
      const isNew = others.length === selectedPets.value.length
      if (isNew && others.length >= MOST) return showToast({ title: `最多只能选择${MOST}个` })
      selectedPets.value = isNew ? [...others, pet] : others
    },

    async confirmSelection() {
      const petIds = selectedPets.value.map(({ id }) => id)
      if (petIds.length < FEWEST) return showToast({ title: `至少选择${FEWEST}个宠物` })
      await begin(
        {},
        () => startGroupConversation(petIds),
        ['创建群聊中...', '创建群聊失败'],
        (_, members) => ({ name: groupName(members), avatar: members[0]?.avatar ?? '', chatType: 'group' }),
      )
    },
  }
}
