const autoRefreshInterval = 3000

/** One for the whole app: of several space pages on the stack only the newest reads its devices. */
let globalAutoRefreshTimer: ReturnType<typeof setInterval> | undefined

export function stopAutoRefresh(): void {
  clearInterval(globalAutoRefreshTimer)
  globalAutoRefreshTimer = undefined
}

/** `tick` hears whether time has jumped since the last one, as it does when the phone slept. */
export function startAutoRefresh(tick: (hasSlept: boolean) => void): void {
  stopAutoRefresh()
  let last = Date.now()
  globalAutoRefreshTimer = setInterval(() => {
    const now = Date.now()
    const hasSlept = now - last > 3 * autoRefreshInterval
    last = now
    tick(hasSlept)
  }, autoRefreshInterval)
}
