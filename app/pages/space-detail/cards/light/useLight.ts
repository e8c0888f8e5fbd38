import { computed } from 'vue'
import { hexToRgb, rgbToNumber } from '../../../../data/general/colours'
import type { CardDevice } from '../../device-link/card-device'
import { getOfflineRefusal, type CardContext } from '../card-context'

interface LightOptions extends Pick<CardContext, 'trackOperation'> {
  /** Opens the sheet in which the user can choose any colour. */
  openCustomColor: () => void
}

const hexToNumber = (hex: string) => rgbToNumber(hexToRgb(hex)!)

/** Returns the state and the operations of a device's main light, which has a left and a right lamp. */
export function useLight(device: CardDevice, { trackOperation, openCustomColor }: LightOptions) {
  const lamp = computed(() => device.getValue('light_ctrl_sele_silent'))
  const favorites = computed(() => device.getValue('favorite_color_array'))
  const color = computed(() => device.getValue('light_color') ?? device.getValue('light_custom_color') ?? '#FFFFFF')

  function toggleLight() {
    const isOn = !device.getValue('light_on')
    return device.runOperation((commands) => commands.setProperty('light_on', isOn), {
      refusals: [getOfflineRefusal(device), [!device.hasProperty('light_on'), '设备不支持灯光控制']],
      // Each lamp can be switched separately, so each has its own lock.
      lock: { name: `light_on ${lamp.value}`, releaseDelay: 2000 },
      successToast: { type: 'light', switchState: isOn },
      getErrorToast: (errorMessage) => errorMessage || '操作失败',
    })
  }

  /**
   * Selects the lamp that the other controls change: 0 for both, 1 for the left one, 2 for the right one. Each has its
   * own colour and brightness. The device sends them with its reply.
   */
  function selectLightCtrlMode(lampToControl: number) {
    return device.runOperation((commands) => commands.setProperty('light_ctrl_sele_silent', lampToControl), {
      refusals: [
        getOfflineRefusal(device),
        [!device.hasProperty('light_ctrl_sele_silent'), '设备不支持灯光双控'],
        [lampToControl === lamp.value],
      ],
      lock: { name: 'light_ctrl_sele_silent', releaseDelay: 1000 },
      getErrorToast: (errorMessage) => errorMessage || '切换失败',
    })
  }

  /** Selects one of the product's light effects. "custom" opens the sheet to choose a colour. */
  async function selectLightMode(mode: string | number): Promise<void> {
    if (mode === 'custom') return openCustomColor()
    await device.runOperation((commands) => commands.setProperty('lighting_effect', mode), {
      refusals: [
        [!device.id, '请先选中设备'],
        [!device.hasProperty('lighting_effect'), '设备不支持灯效控制'],
      ],
      lock: { name: 'lighting_effect', releaseDelay: 2000 },
      getErrorToast: (errorMessage) => errorMessage || '模式切换失败',
    })
  }

  async function selectFavoriteColor(index: number): Promise<void> {
    const selectedColor = favorites.value[index]
    const sideEffects = selectedColor ? { light_color: hexToNumber(selectedColor) } : {}
    const isDone = await device.runOperation(
      (commands) => commands.setProperty('favorite_color_index', index, sideEffects),
      {
        refusals: [[!device.id, '请先选择设备'], getOfflineRefusal(device)],
        successToast: { title: '设置成功', duration: 1000 },
        getErrorToast: () => '设置失败',
      },
    )
    if (!isDone) return
    trackOperation('light', 'preset', { preset_id: index, preset_name: selectedColor ? `收藏${index + 1}` : '未知' })
  }

  /** Replaces one of the six favourite colours. All six are sent, because the device only accepts the whole list. */
  function saveCustomColor(hex: string, favoriteIndex: number) {
    const colors = favorites.value.map((favorite, index) => hexToNumber(index === favoriteIndex ? hex : favorite))
    return device.runOperation((commands) => commands.setProperty('favorite_color_array', colors), {
      refusals: [[!device.id, '请先选择设备']],
      successToast: '颜色已保存',
      getErrorToast: () => '保存失败',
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
