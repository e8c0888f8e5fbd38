import { onScopeDispose } from 'vue'

/**
 * Returns a function that waits for a promise. If the page is closed in the meantime, the returned promise never
 * settles, so the code after it does not run.
 */
export function useWaitWhilePageIsOpen() {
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
