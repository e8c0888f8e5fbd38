import { ref } from 'vue'
import type { Feedback } from '../../../../composables/useFeedback'
import { useRecentColors } from '../../../../composables/useRecentColors'
import type { DeviceLink } from '../../device-link/types'

/** What the two lights of a device call the same things. */
const LIGHTS = {
  light: {
    property: 'light_color',
    status: 'lightStatus',
    color: 'customLightColor',
    favorite: 'favoriteColorIndex',
    offText: '请先开启灯光',
  },
  backLight: {
    property: 'back_light_color',
    status: 'backLightStatus',
    color: 'customBackLightColor',
    favorite: 'backLightFavoriteColorIndex',
    offText: '请先开启背景板',
  },
} as const

/** Any colour on one of the lights: it follows the sheet in which the user is choosing. */
export function useCustomColor(link: DeviceLink, feedback: Feedback, module: keyof typeof LIGHTS) {
  const { property, status, color, favorite, offText } = LIGHTS[module]
  const { cards } = link
  const { addRecentColor } = useRecentColors('pet_recent_colors')

  const showLightSettings = ref(false)

  function openCustomColor(): void {
    if (cards[status]) showLightSettings.value = true
    else feedback.show({ message: offText, type: 'warning', simple: true })
  }
  const closeLightSettings = () => (showLightSettings.value = false)

  async function handleColorPickerChange({ hex, rgbw }: { hex: string; rgbw: number }): Promise<void> {
    link.touchComponentOperation()
    const isDone = await link.operate({
      module,
      refusals: [[!cards[status] || !link.isModuleOnline(module)]],
      quiet: true,
      send: (device) => link.writeDeviceProperty(property, rgbw, device),
      shows: { [color]: hex, [favorite]: null },
      failure: () => ({ message: '颜色设置失败', duration: 1500 }),
    })
    if (isDone) addRecentColor(hex)
  }

  return { showLightSettings, openCustomColor, closeLightSettings, handleColorPickerChange }
}
