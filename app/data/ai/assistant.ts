import { ASSISTANT } from '../../services/endpoints/ai'
import { request } from '../../services/request'

/** Loads a token that is needed to open the chat with the AI assistant. Empty if the backend has none. */
export async function getAssistantToken(): Promise<string> {
  const { data } = await request<string>({ url: ASSISTANT.ACCESS_TOKEN })
  return data ? String(data).trim() : ''
}
