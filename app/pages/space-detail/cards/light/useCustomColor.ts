import { useRecentColors } from '../../../../composables/useRecentColors'
import type { CardDevice } from '../../device-link/card-device'
import { useDialogVisibility } from '../card-context'
import { showToast } from '../../../../shell/overlays'

/** Value of `favorite_color_index` while the light has a colour that isn't one of the favourites. */
const NO_FAVORITE_INDEX = 255

/** Property names for a device's two lights. `sideEffects` are properties that change together with the colour. */
const LIGHT_PROPERTIES = {
  light: {
    on: 'light_on',
    color: 'light_color',
    sideEffects: { favorite_color_index: NO_FAVORITE_INDEX },
    offText: '请先开启灯光',
  },
  backLight: { on: 'back_light_on', color: 'back_light_color', sideEffects: {}, offText: '请先开启背景板' },
} as const

/**
 * Opens a sheet in which the user can choose any colour for one of a device's two lights. The light changes while the
 * user is choosing.
 */
export function useCustomColor(device: CardDevice, light: keyof typeof LIGHT_PROPERTIES) {
  const { on, color, sideEffects, offText } = LIGHT_PROPERTIES[light]
  const { addRecentColor } = useRecentColors('pet_recent_colors')

  const showLightSettings = useDialogVisibility(device)

  /** Opens the sheet. If the light is off, shows a toast instead. */
  function openCustomColor(): void {
    if (device.getValue(on)) showLightSettings.value = true
    else showToast({ title: offText, type: 'warning', simple: true })
  }
  const closeLightSettings = () => (showLightSettings.value = false)

  /** Sends a colour that the user has chosen to the device, and adds it to the recent colours. */
  async function handleColorPickerChange({ hex, rgbw }: { hex: string; rgbw: number }): Promise<void> {
    const isDone = await device.runOperation((commands) => commands.setProperty(color, rgbw, sideEffects), {
      refusals: [[!device.getValue(on) || !device.isOnline]],
      isQuiet: true,
      getErrorToast: () => ({ title: '颜色设置失败', duration: 1500 }),
    })
    if (isDone) addRecentColor(hex)
  }

  return { showLightSettings, openCustomColor, closeLightSettings, handleColorPickerChange }
}
