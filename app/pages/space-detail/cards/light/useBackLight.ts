import { computed } from 'vue'
import { hexToRgb, rgbToNumber } from '../../../../data/colours'
import { rgbwToHex } from '../../device-link/decoders'
import type { DeviceLink } from '../../device-link/types'

/** A colour as the back light's own lamps need it: they show yellow too dark. */
export function hexToRGB(hex: string): number {
  const { r, g, b } = hexToRgb(hex) ?? { r: 0, g: 0, b: 0 }
  const isYellow = r > 180 && g > 180 && b < 60
  return rgbToNumber(isYellow ? { r: r * 1.1, g: g * 1.1, b } : { r, g, b })
}

/** The coloured panel behind a tank: its switch, and the main light's favourite colours on it. */
export function useBackLight(link: DeviceLink) {
  const { cards } = link

  function toggleBackLight() {
    const isOn = !cards.backLightStatus
    return link.operate({
      module: 'backLight',
      refusals: [
        [!link.isModuleOnline('backLight'), '设备离线，无法操作'],
        [!link.hasProperty('back_light_on'), '设备不支持背景板控制'],
      ],
      lock: { flag: 'isTogglingBackLight', release: 2000 },
      send: (device) => link.writeDeviceProperty('back_light_on', isOn, device),
      shows: { backLightStatus: isOn },
      success: { type: 'light', switchState: isOn },
      failure: (message) => message || '操作失败',
    })
  }

  function selectBackLightFavoriteColor(index: number) {
    const color = cards.favoriteColors[index]
    return link.operate({
      module: 'backLight',
      refusals: [
        [!link.deviceOf('backLight'), '请先选中设备'],
        [!cards.backLightStatus, '请先开启背景板'],
      ],
      send: (device) => link.writeDeviceProperty('back_light_color', hexToRGB(color), device),
      shows: { customBackLightColor: color, backLightFavoriteColorIndex: index },
      success: { message: '设置成功', duration: 1000 },
      failure: (message) => message || '设置失败',
    })
  }

  /** The favourite that was chosen, as long as the panel shines in it: the panel itself only tells a colour. */
  const shownFavorite = computed(() => {
    const index = cards.backLightFavoriteColorIndex
    const color = cards.favoriteColors[index ?? -1]
    return color && [color, rgbwToHex(hexToRGB(color))].includes(cards.customBackLightColor) ? index : null
  })

  return { shownFavorite, toggleBackLight, selectBackLightFavoriteColor }
}
