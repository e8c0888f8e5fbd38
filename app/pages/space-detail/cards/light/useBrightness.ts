import { onScopeDispose, watch } from 'vue'
import type { CardDevice } from '../../device-link/card-device'

/** A device that took the value may still report another one; it is then told again. */
const FIRST_CHECK = 50
const NEXT_CHECK = 200
const MOST_RESENDS = 5
/** For a device that could not be reached. */
const RETRY = 1000
const MOST_RETRIES = 3

/**
 * The brightness of the main light. The slider belongs to the finger; its value is sent when the finger leaves, and
 * watched over without a word: the user's choice stays on the screen for a while whatever the device says.
 */
export function useBrightness(device: CardDevice) {
  /** Counts what makes an earlier value unwanted. */
  let newest = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const pause = (ms: number) => new Promise((resolve) => (timer = setTimeout(resolve, ms)))

  function stopBrightnessValidation(): void {
    newest++
    clearTimeout(timer)
  }
  // Another device has a brightness of its own, and so has another lamp.
  watch(() => [device.id, device.value('light_ctrl_sele_silent')], stopBrightnessValidation, { flush: 'sync' })
  onScopeDispose(stopBrightnessValidation)

  const handleBrightnessInput = (value: number): void => device.show('light_brightness', value)

  async function onBrightnessChange({ detail }: { detail: { value: number } }): Promise<void> {
    const value = Math.round(detail.value)
    device.show('light_brightness', value)
    stopBrightnessValidation()
    const number = newest
    const isWanted = () => number === newest && device.value('light_on') && device.has('light_brightness')
    let resends = 0
    let retries = 0
    while (isWanted()) {
      const isTaken = await device.set('light_brightness', value).then(
        () => true,
        () => false,
      )
      if (isTaken) {
        await pause(resends ? NEXT_CHECK : FIRST_CHECK)
        if (device.told('light_brightness') === value || resends++ === MOST_RESENDS) return
      } else {
        if (retries++ === MOST_RETRIES) return
        await pause(RETRY)
      }
    }
  }

  return { handleBrightnessInput, onBrightnessChange }
}
