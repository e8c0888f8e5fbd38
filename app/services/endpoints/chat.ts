/** Conversations with the AI pet companion. */
export const PET_CHAT = {
  CONVERSATIONS: '/app-api/pet/chat/conversations',
  CONVERSATION_BY_PET: '/app-api/pet/chat/conversations/pet/{petId}',
  CONVERSATION_DETAIL: '/app-api/pet/chat/conversations/{conversationId}',
  MESSAGES: '/app-api/pet/chat/conversations/{conversationId}/messages',
  SEND_MESSAGE: '/app-api/pet/chat/messages/send',
  MARK_READ: '/app-api/pet/chat/conversations/read',
  PIN: '/app-api/pet/chat/conversations/pin',
  MUTE: '/app-api/pet/chat/conversations/mute',
  WS_TOKEN: '/app-api/pet/chat/ws-token',
} as const

export const CHAT = {
  LIST: '/app-api/chat/list',
  INFO: '/app-api/chat/info',
  MARK_READ: '/app-api/chat/mark-read',
  PIN: '/app-api/chat/pin',
  MUTE: '/app-api/chat/mute',
  DELETE: '/app-api/chat/delete',
  WS_TOKEN: '/app-api/chat/ws-token',
  MESSAGES: '/app-api/chat/messages',
  SEND: '/app-api/chat/send',
  VOICE_TO_TEXT: '/app-api/chat/voice-to-text',
} as const
