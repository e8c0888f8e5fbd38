import { shallowRef } from 'vue'

/** Time zone that the backend uses for dates and times. The phone can be in another time zone. */
const backendTimeZone = shallowRef<string>()

/** A reply that contains the time zone of the backend. */
export interface WithTimeZone {
  /** Name of the time zone, such as "Asia/Shanghai". */
  timeZone?: string
}
export function rememberTimeZone(replyData: WithTimeZone | null | undefined): void {
  if (replyData?.timeZone) backendTimeZone.value = replyData.timeZone
}

/**
 * Returns a `Date` whose hours, day and month are those of the backend's time zone, even if the phone is in another
 * one. Use it to show times of devices. Reactive.
 */
export const toBackendTime = (time = Date.now()): Date =>
  new Date(new Date(time).toLocaleString('sv', { timeZone: backendTimeZone.value }).replace(' ', 'T'))
