import { shallowRef } from 'vue'

/** By which the backend begins days; the phone may be in another one. */
const homeZone = shallowRef<string>()

/** An answer that tells where the devices are. */
export interface TellsZone {
  /** Such as "Asia/Shanghai". */
  timeZone?: string
}
export function hearZone(answer: TellsZone | null | undefined): void {
  if (answer?.timeZone) homeZone.value = answer.timeZone
}

/** What the clock shows where the devices are, as if this phone were there, too. Reactive. */
export const atHome = (time = Date.now()): Date =>
  new Date(new Date(time).toLocaleString('sv', { timeZone: homeZone.value }).replace(' ', 'T'))
