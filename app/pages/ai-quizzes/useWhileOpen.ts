import { onScopeDispose } from 'vue'

/** Waits for an answer as long as the page is open; of what comes later nothing follows. */
export function useWaitWhileOpen() {
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  return <Result>(promise: Promise<Result>): Promise<Result> =>
    new Promise((resolve, reject) =>
      promise.then(
        (result) => void (isOpen && resolve(result)),
        (error) => void (isOpen && reject(error)),
      ),
    )
}
