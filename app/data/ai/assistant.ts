import { ASSISTANT } from '../../services/endpoints/ai'
import { request } from '../../services/request'

/** What opens the chat with an assistant; empty when the agent service gave none. */
export async function getAssistantToken(): Promise<string> {
  const { data } = await request<string>({ url: ASSISTANT.ACCESS_TOKEN })
  return data ? String(data).trim() : ''
}
