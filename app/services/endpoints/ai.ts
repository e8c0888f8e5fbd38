/** Assistants of the external AI agent service. */
export const ASSISTANT = {
  ACCESS_TOKEN: '/app-api/iot/ai/coze/get-access-token',
} as const
