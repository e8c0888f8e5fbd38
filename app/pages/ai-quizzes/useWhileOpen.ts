import { onScopeDispose } from 'vue'

/** Waits for an answer as long as the page is open; of what comes later nothing follows. */
export function useWhileOpen() {
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  return <Answer>(call: Promise<Answer>): Promise<Answer> =>
    new Promise((resolve, reject) =>
      call.then(
        (answer) => void (isOpen && resolve(answer)),
        (failure) => void (isOpen && reject(failure)),
      ),
    )
}
