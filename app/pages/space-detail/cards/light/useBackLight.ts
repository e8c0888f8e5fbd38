import { computed } from 'vue'
import { hexToRgb, rgbToHex, rgbToNumber, type Rgb } from '../../../../data/general/colours'
import type { CardDevice } from '../../device-link/card-device'
import { getOfflineRefusal } from '../card-context'

/**
 * Converts a colour for the back light. Yellow is made brighter, because the LEDs of the back light show it too dark.
 */
export function toBackLightColor(hex: string): Rgb {
  const { r, g, b } = hexToRgb(hex) ?? { r: 0, g: 0, b: 0 }
  const isYellow = r > 180 && g > 180 && b < 60
  return isYellow ? { r: r * 1.1, g: g * 1.1, b } : { r, g, b }
}

/**
 * Returns the state and the operations of the back light, a coloured panel behind a tank. It has the same favourite
 * colours as the main light.
 */
export function useBackLight(device: CardDevice) {
  const favorites = computed(() => device.getValue('favorite_color_array'))

  function toggleBackLight() {
    const isOn = !device.getValue('back_light_on')
    return device.runOperation((commands) => commands.setProperty('back_light_on', isOn), {
      refusals: [getOfflineRefusal(device), [!device.hasProperty('back_light_on'), '设备不支持背景板控制']],
      lock: { name: 'back_light_on', releaseDelay: 2000 },
      successToast: { type: 'light', switchState: isOn },
      getErrorToast: (errorMessage) => errorMessage || '操作失败',
    })
  }

  function selectBackLightFavoriteColor(index: number) {
    return device.runOperation(
      (commands) => commands.setProperty('back_light_color', rgbToNumber(toBackLightColor(favorites.value[index]))),
      {
        refusals: [
          [!device.id, '请先选中设备'],
          [!device.getValue('back_light_on'), '请先开启背景板'],
        ],
        successToast: { title: '设置成功', duration: 1000 },
        getErrorToast: (errorMessage) => errorMessage || '设置失败',
      },
    )
  }

  /** Index of the favourite colour that the panel shows, or null. The device only reports the colour itself. */
  const favoriteIndex = computed(() => {
    const currentColor = device.getValue('back_light_color') ?? ''
    const index = favorites.value.findIndex((hex) => [hex, rgbToHex(toBackLightColor(hex))].includes(currentColor))
    return index < 0 ? null : index
  })
  const color = computed(
    () => favorites.value[favoriteIndex.value ?? -1] ?? device.getValue('back_light_color') ?? '#FFFFFF',
  )

  return { favorites, favoriteIndex, color, toggleBackLight, selectBackLightFavoriteColor }
}
