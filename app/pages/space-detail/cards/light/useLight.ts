import { computed } from 'vue'
import { hexToRgb, rgbToNumber } from '../../../../data/general/colours'
import type { CardDevice, Refusal } from '../../device-link/card-device'
import type { CardHost } from '../host'

interface Needs extends Pick<CardHost, 'trackOperation'> {
  openCustomColor: () => void
}

const numberOf = (hex: string) => rgbToNumber(hexToRgb(hex)!)

/** The main light: its switch, the lamp that the controls mean, its effects and its favourite colours. */
export function useLight(device: CardDevice, { trackOperation, openCustomColor }: Needs) {
  const offline = (): Refusal => [!device.isOnline, '设备离线，无法操作']
  const lamp = computed(() => device.value('light_ctrl_sele_silent'))
  const favorites = computed(() => device.value('favorite_color_array'))
  const color = computed(() => device.value('light_color') ?? device.value('light_custom_color') ?? '#FFFFFF')

  function toggleLight() {
    const isOn = !device.value('light_on')
    return device.operate((it) => it.set('light_on', isOn), {
      refusals: [offline(), [!device.has('light_on'), '设备不支持灯光控制']],
      // Each lamp has a switch of its own.
      lock: { name: `light_on ${lamp.value}`, release: 2000 },
      success: { type: 'light', switchState: isOn },
      failure: (message) => message || '操作失败',
    })
  }

  /** 0 both, 1 left, 2 right. Each has its own colour and brightness, which the device answers with. */
  function selectLightCtrlMode(mode: number) {
    return device.operate((it) => it.set('light_ctrl_sele_silent', mode), {
      refusals: [offline(), [!device.has('light_ctrl_sele_silent'), '设备不支持灯光双控'], [mode === lamp.value]],
      lock: { name: 'light_ctrl_sele_silent', release: 1000 },
      failure: (message) => message || '切换失败',
    })
  }

  /** One of the product's light modes; "custom" leads to the choice of a colour. */
  async function selectLightMode(mode: string | number): Promise<void> {
    if (mode === 'custom') return openCustomColor()
    await device.operate((it) => it.set('lighting_effect', mode), {
      refusals: [
        [!device.id, '请先选中设备'],
        [!device.has('lighting_effect'), '设备不支持灯效控制'],
      ],
      lock: { name: 'lighting_effect', release: 2000 },
      failure: (message) => message || '模式切换失败',
    })
  }

  async function selectFavoriteColor(index: number): Promise<void> {
    const chosen = favorites.value[index]
    const follows = chosen ? { light_color: numberOf(chosen) } : {}
    const isDone = await device.operate((it) => it.set('favorite_color_index', index, follows), {
      refusals: [[!device.id, '请先选择设备'], offline()],
      success: { title: '设置成功', duration: 1000 },
      failure: () => '设置失败',
    })
    if (!isDone) return
    trackOperation('light', 'preset', { preset_id: index, preset_name: chosen ? `收藏${index + 1}` : '未知' })
  }

  /** Makes a colour one of the device's six favourites, which it takes only all at once. */
  function saveCustomColor(hex: string, slot: number) {
    const colors = favorites.value.map((one, index) => numberOf(index === slot ? hex : one))
    return device.operate((it) => it.set('favorite_color_array', colors), {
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
