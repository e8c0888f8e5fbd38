import { useRecentColors } from '../../../../composables/useRecentColors'
import type { CardDevice } from '../../device-link/card-device'
import { useCardDialog } from '../host'
import { showToast } from '../../../../shell/overlays'

/** None of the favourites. */
const CUSTOM_COLOUR = 255

const LIGHTS = {
  light: {
    on: 'light_on',
    color: 'light_color',
    follows: { favorite_color_index: CUSTOM_COLOUR },
    offText: '请先开启灯光',
  },
  backLight: { on: 'back_light_on', color: 'back_light_color', follows: {}, offText: '请先开启背景板' },
} as const

/** Any colour on one of a device's two lights: it follows the sheet in which the user is choosing. */
export function useCustomColor(device: CardDevice, light: keyof typeof LIGHTS) {
  const { on, color, follows, offText } = LIGHTS[light]
  const { addRecentColor } = useRecentColors('pet_recent_colors')

  const showLightSettings = useCardDialog(device)

  function openCustomColor(): void {
    if (device.value(on)) showLightSettings.value = true
    else showToast({ title: offText, type: 'warning', simple: true })
  }
  const closeLightSettings = () => (showLightSettings.value = false)

  async function handleColorPickerChange({ hex, rgbw }: { hex: string; rgbw: number }): Promise<void> {
    const isDone = await device.operate((it) => it.set(color, rgbw, follows), {
      refusals: [[!device.value(on) || !device.isOnline]],
      quiet: true,
      failure: () => ({ title: '颜色设置失败', duration: 1500 }),
    })
    if (isDone) addRecentColor(hex)
  }

  return { showLightSettings, openCustomColor, closeLightSettings, handleColorPickerChange }
}
