import { onScopeDispose, watch } from 'vue'
import type { DeviceLink } from '../../device-link/types'

/** A device that took the value may still report another one; it is then told again. */
const FIRST_CHECK = 50
const NEXT_CHECK = 200
const MOST_RESENDS = 5
/** For a device that could not be reached. */
const RETRY = 1000
const MOST_RETRIES = 3

/**
 * The brightness of the main light. The slider belongs to the finger; its value is sent when the finger leaves, and
 * watched over without a word: the user's choice stays on the screen whatever the device says meanwhile.
 */
export function useBrightness(link: DeviceLink) {
  const { cards, busy } = link
  /** Counts what makes an earlier value unwanted. */
  let newest = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const pause = (ms: number) => new Promise((resolve) => (timer = setTimeout(resolve, ms)))

  function stopBrightnessValidation(): void {
    newest++
    clearTimeout(timer)
  }
  // Another device has a brightness of its own, and so has another lamp: already the tap on it ends this.
  watch(() => [link.deviceOf('light'), cards.lightCtrlSeleSilent], stopBrightnessValidation, { flush: 'sync' })
  watch(
    () => busy.isSelectingLightCtrlMode,
    (isSelecting) => isSelecting && stopBrightnessValidation(),
    { flush: 'sync' },
  )
  onScopeDispose(() => {
    stopBrightnessValidation()
    busy.isAdjustingBrightness = false
  })

  function handleBrightnessInput(value: number): void {
    busy.isAdjustingBrightness = true
    cards.lightBrightness = value
  }

  async function onBrightnessChange({ detail }: { detail: { value: number } }): Promise<void> {
    const value = Math.round(detail.value)
    const device = link.deviceOf('light')
    cards.lightBrightness = value
    link.lockBrightnessSync(value)
    busy.isAdjustingBrightness = false

    stopBrightnessValidation()
    const number = newest
    const isWanted = () => number === newest && cards.lightStatus && link.hasProperty('light_brightness')
    let resends = 0
    let retries = 0
    while (device && isWanted()) {
      if (await send(value, device)) {
        if (number === newest) cards.deviceLightBrightness = value
        await pause(resends ? NEXT_CHECK : FIRST_CHECK)
        if (cards.deviceLightBrightness === value || resends++ === MOST_RESENDS) return
      } else {
        if (retries++ === MOST_RETRIES) return
        await pause(RETRY)
      }
    }
  }

  const send = (value: number, device: string) =>
    link.writeDeviceProperty('light_brightness', value, device).then(
      () => true,
      () => false,
    )

  return { handleBrightnessInput, onBrightnessChange }
}
