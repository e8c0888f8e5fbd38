/** How far the agent is with a picture. */
export interface CartoonTaskStatus {
  status: 'RUNNING' | 'SUCCESS' | 'FAIL'
  /** An address, or the JSON text of a list of them. */
  imageUrl?: string
  /** Why it failed, in words for the user. */
  errorMessage?: string
}
