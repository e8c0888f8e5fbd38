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

const MIN_MEMBERS = 2
const MAX_MEMBERS = 20
/** If a group has more members, its name contains only the first two names and the number of pets. */
const MAX_NAMES = 3

function formatGroupName(members: ChatMember[]): string {
  const names = members.map(({ username }) => username)
  return names.length > MAX_NAMES ? `${names[0]}、${names[1]}等${names.length}只宠物` : names.join('、')
}

/**
 * Starts a chat with one pet, or with several pets that the user selects first. The chat page replaces the current
 * page.
 */
export function useNewChat() {
  const page = usePage()
  /** Id of the pet whose chat is being created. */
  const actionPetId = ref<PetRecord['id'] | null>(null)
  const selectedPets = ref<PetRecord[]>([])

  type ChatCreationOptions = [
    createConversation: () => Promise<ApiResponse<number>>,
    texts: [loading: string, failed: string],
    /** Returns fields for the row in the chat list that replace those of the record. */
    getChatListFields: (record: ConversationRecord, members: ChatMember[]) => Partial<ChatListItem>,
  ]
  const { run: createChat, isRunning: isCreating } = oneAtATime(
    async (...[createConversation, [loading, failed], getChatListFields]: ChatCreationOptions) => {
      const id = await getDataOrShowError(createConversation, { loading, failed })
      // The cached chat list doesn't contain the new chat, so the list must be loaded again.
      if (id) chatCache.removeLastSyncTime()
      const record =
        id && (await getDataOrShowError(() => getConversation(id), { loading, failed: '获取会话详情失败' }))
      if (record) {
        const chatRow = toChatListItem(record)
        const isEmptyChat = !record.lastMessageContent
        const newChatFields = { timestamp: Date.now(), lastTime: '刚刚' }
        putChatFirst({
          ...chatRow,
          ...(isEmptyChat && newChatFields),
          ...getChatListFields(record, chatRow.groupMembers),
        })
      }
      return record && { chatId: id, chatType: record.conversationType === 'GROUP' ? 'group' : 'single' }
    },
  )

  /** Creates a chat and opens its page. `extraQuery` is added to the query of the page. */
  async function createAndOpenChat(extraQuery: object, ...creationOptions: ChatCreationOptions) {
    const chat = await createChat(...creationOptions)
    if (chat && page?.isShown) await redirectTo(fillPath('/pagesF/message/chat', { ...chat, ...extraQuery }))
  }

  return {
    actionPetId,
    selectedPets,
    isPetSelected: computed(() => new Set(selectedPets.value.map(({ id }) => id))),

    /** Starts a chat with a single pet. */
    async selectPet(pet: PetRecord) {
      if (isCreating.value) return
      actionPetId.value = pet.id
      await createAndOpenChat(
        { petId: pet.id },
        () => startConversation(pet.id),
        ['创建会话中...', '创建会话失败'],
        (record, members) =>
          record.conversationType === 'GROUP'
            ? { name: formatGroupName(members), avatar: members[0]?.avatar ?? '' }
            : { name: pet.name, avatar: pet.avatar || record.avatar || '', singlePetId: pet.id },
      )
      actionPetId.value = null
    },

    /** Adds a pet to the selection for a group chat, or removes it. */
    togglePet(pet: PetRecord) {
      const otherPets = selectedPets.value.filter(({ id }) => id !== pet.id)
      const isAdded = otherPets.length === selectedPets.value.length
      if (isAdded && otherPets.length >= MAX_MEMBERS) return showToast({ title: `最多只能选择${MAX_MEMBERS}个` })
      selectedPets.value = isAdded ? [...otherPets, pet] : otherPets
    },

    /** Starts a group chat with the selected pets. */
    async confirmSelection() {
      const petIds = selectedPets.value.map(({ id }) => id)
      if (petIds.length < MIN_MEMBERS) return showToast({ title: `至少选择${MIN_MEMBERS}个宠物` })
      await createAndOpenChat(
        {},
        () => startGroupConversation(petIds),
        ['创建群聊中...', '创建群聊失败'],
        (_, members) => ({ name: formatGroupName(members), avatar: members[0]?.avatar ?? '', chatType: 'group' }),
      )
    },
  }
}
