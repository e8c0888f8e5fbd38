import { computed } from 'vue'
import { hexToRgb, rgbToNumber } from '../../../../data/general/colours'
import type { CardDevice } from '../../device-link/card-device'
import { getOfflineRefusal, type CardContext } from '../host'

interface LightOptions extends Pick<CardContext, 'trackOperation'> {
  openCustomColor: () => void
}

const hexToNumber = (hex: string) => rgbToNumber(hexToRgb(hex)!)

/** Returns the state and the operations of a device's main light, which has a left and a right lamp. */
export function useLight(device: CardDevice, { trackOperation, openCustomColor }: LightOptions) {
  const lamp = computed(() => device.value('light_ctrl_sele_silent'))
  const favorites = computed(() => device.value('favorite_color_array'))
  const color = computed(() => device.value('light_color') ?? device.value('light_custom_color') ?? '#FFFFFF')

  function toggleLight() {
    const isOn = !device.value('light_on')
    return device.operate((commands) => commands.set('light_on', isOn), {
      refusals: [getOfflineRefusal(device), [!device.has('light_on'), '设备不支持灯光控制']],
      // Each lamp can be switched separately, so each has its own lock.
      lock: { name: `light_on ${lamp.value}`, release: 2000 },
      success: { type: 'light', switchState: isOn },
      failure: (message) => message || '操作失败',
    })
  }

  /**
   * Selects the lamp that the other controls change: 0 for both, 1 for the left one, 2 for the right one. Each has its
   * own colour and brightness. The device sends them with its reply.
   */
  function selectLightCtrlMode(mode: number) {
    return device.operate((commands) => commands.set('light_ctrl_sele_silent', mode), {
      refusals: [
        getOfflineRefusal(device),
        [!device.has('light_ctrl_sele_silent'), '设备不支持灯光双控'],
        [mode === lamp.value],
      ],
      lock: { name: 'light_ctrl_sele_silent', release: 1000 },
      failure: (message) => message || '切换失败',
    })
  }

  /** Selects one of the product's light effects. "custom" opens the sheet to choose a colour. */
  async function selectLightMode(mode: string | number): Promise<void> {
    if (mode === 'custom') return openCustomColor()
    await device.operate((commands) => commands.set('lighting_effect', mode), {
      refusals: [
        [!device.id, '请先选中设备'],
        [!device.has('lighting_effect'), '设备不支持灯效控制'],
      ],
      lock: { name: 'lighting_effect', release: 2000 },
      failure: (message) => message || '模式切换失败',
    })
  }

  async function selectFavoriteColor(index: number): Promise<void> {
    const selectedColor = favorites.value[index]
    const sideEffects = selectedColor ? { light_color: hexToNumber(selectedColor) } : {}
    const isDone = await device.operate((commands) => commands.set('favorite_color_index', index, sideEffects), {
      refusals: [[!device.id, '请先选择设备'], getOfflineRefusal(device)],
      success: { title: '设置成功', duration: 1000 },
      failure: () => '设置失败',
    })
    if (!isDone) return
    trackOperation('light', 'preset', { preset_id: index, preset_name: selectedColor ? `收藏${index + 1}` : '未知' })
  }

  /** Replaces one of the six favourite colours. All six are sent, because the device only accepts the whole list. */
  function saveCustomColor(hex: string, favoriteIndex: number) {
    const colors = favorites.value.map((favorite, index) => hexToNumber(index === favoriteIndex ? hex : favorite))
    return device.operate((commands) => commands.set('favorite_color_array', colors), {
      refusals: [[!device.id, '请先选择设备']],
      success: '颜色已保存',
      failure: () => '保存失败',
    })
  }

  return {
    lamp,
    favorites,
    color,
    toggleLight,
    selectLightCtrlMode,
    selectLightMode,
    selectFavoriteColor,
    saveCustomColor,
  }
}
