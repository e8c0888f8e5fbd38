import { onScopeDispose, watch } from 'vue'
import type { CardDevice } from '../../device-link/card-device'

// A device may accept a new brightness and still report the old one. After these delays, the app checks what the device
// reports, and sends the brightness again if necessary.
const FIRST_CHECK_MS = 50
const NEXT_CHECK_MS = 200
const MAX_RESENDS = 5
// If the device can't be reached, the app tries again after this delay.
const RETRY_DELAY_MS = 1000
const MAX_RETRIES = 3

/**
 * Returns the handlers of a slider for the brightness of the main light. The brightness is sent when the user releases
 * the slider, and sent again until the device reports it. No errors are shown. The slider keeps its position for a
 * while, whatever the device reports.
 */
export function useBrightness(device: CardDevice) {
  /**
   * Increases when the user chooses another brightness, device or lamp, or leaves the page. Then earlier calls of
   * `onBrightnessChange()` stop.
   */
  let latestChange = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = (ms: number) => new Promise((resolve) => (timer = setTimeout(resolve, ms)))

  /** Stops the loop in `onBrightnessChange()`, which sends a brightness until the device reports it. */
  function stopBrightnessValidation(): void {
    latestChange++
    clearTimeout(timer)
  }
  // Stops sending the brightness when the user selects another device or lamp, because each has its own brightness.
  watch(() => [device.id, device.getValue('light_ctrl_sele_silent')], stopBrightnessValidation, { flush: 'sync' })
  onScopeDispose(stopBrightnessValidation)

  /** Shows the brightness while the user moves the slider. Sends nothing yet. */
  const handleBrightnessInput = (brightness: number): void => device.showUnsentValue('light_brightness', brightness)

  /** Sends the brightness when the user releases the slider, and again until the device reports it. */
  async function onBrightnessChange({ detail }: { detail: { value: number } }): Promise<void> {
    const value = Math.round(detail.value)
    device.showUnsentValue('light_brightness', value)
    stopBrightnessValidation()
    const ownChange = latestChange
    const shouldKeepSending = () =>
      ownChange === latestChange && device.getValue('light_on') && device.hasProperty('light_brightness')
    let resends = 0
    let retries = 0
    while (shouldKeepSending()) {
      const isAccepted = await device.setProperty('light_brightness', value).then(
        () => true,
        () => false,
      )
      if (isAccepted) {
        await wait(resends ? NEXT_CHECK_MS : FIRST_CHECK_MS)
        if (device.getReportedValue('light_brightness') === value || resends++ === MAX_RESENDS) return
      } else {
        if (retries++ === MAX_RETRIES) return
        await wait(RETRY_DELAY_MS)
      }
    }
  }

  return { handleBrightnessInput, onBrightnessChange }
}
