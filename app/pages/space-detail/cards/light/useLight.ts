import { hexToRgb, rgbToNumber } from '../../../../data/colours'
import { readReport } from '../../device-link/card-state'
import type { DeviceLink, LightMode, Refusal } from '../../device-link/types'
import type { CardHost } from '../host'

interface Needs extends Pick<CardHost, 'trackOperation'> {
  openCustomColor: () => void
}

/** The main light: its switch, the lamp that the controls mean, its effects and its favourite colours. */
export function useLight(link: DeviceLink, { trackOperation, openCustomColor }: Needs) {
  const { cards } = link
  const offline = (): Refusal => [!link.isModuleOnline('light'), '设备离线，无法操作']

  function toggleLight() {
    const isOn = !cards.lightStatus
    return link.operate({
      module: 'light',
      refusals: [offline(), [!link.hasProperty('light_on'), '设备不支持灯光控制']],
      lock: { flag: 'isTogglingLight', release: 2000 },
      marks: true,
      send: (device) => link.writeDeviceProperty('light_on', isOn, device),
      shows: { lightStatus: isOn, deviceLightStatus: isOn },
      success: { type: 'light', switchState: isOn },
      failure: (message) => message || '操作失败',
    })
  }

  /** 0 both, 1 left, 2 right. Each has its own colour and brightness, which the device answers with. */
  function selectLightCtrlMode(mode: number) {
    return link.operate({
      module: 'light',
      refusals: [
        offline(),
        [!link.hasProperty('light_ctrl_sele_silent'), '设备不支持灯光双控'],
        [mode === cards.lightCtrlSeleSilent],
      ],
      lock: { flag: 'isSelectingLightCtrlMode', release: 1000 },
      marks: true,
      send: (device) => link.writeDeviceProperty('light_ctrl_sele_silent', mode, device),
      shows: ({ data }) =>
        data?.[0]
          ? { ...readReport('light', data[0]), lightCtrlSeleSilent: mode, deviceLightCtrlSeleSilent: mode }
          : null,
    })
  }

  /** One of the link's `lightModes`; "custom" leads to the choice of a colour. */
  async function selectLightMode(mode: LightMode['value']): Promise<void> {
    if (mode === 'custom') return openCustomColor()
    await link.operate({
      module: 'light',
      refusals: [
        [!link.deviceOf('light'), '请先选中设备'],
        [!link.hasProperty('lighting_effect'), '设备不支持灯效控制'],
      ],
      lock: { flag: 'isSelectingLightMode', release: 2000 },
      marks: true,
      send: (device) => link.writeDeviceProperty('lighting_effect', mode, device),
      shows: { lightMode: String(mode), deviceLightingEffect: String(mode) },
      failure: (message) => message || '模式切换失败',
    })
  }

  async function selectFavoriteColor(index: number): Promise<void> {
    const color = cards.favoriteColors[index]
    const isDone = await link.operate({
      module: 'light',
      refusals: [[!link.deviceOf('light'), '请先选择设备'], offline()],
      send: (device) => link.writeDeviceProperty('favorite_color_index', index, device),
      shows: { favoriteColorIndex: index, customLightColor: color },
      success: { message: '设置成功', duration: 1000 },
      failure: () => '设置失败',
    })
    if (!isDone) return
    trackOperation('light', 'preset', { preset_id: index, preset_name: color ? `收藏${index + 1}` : '未知' })
  }

  /** Makes a colour one of the device's six favourites, which it takes only all at once. */
  function saveCustomColor(color: string, slot: number) {
    const favoriteColors = cards.favoriteColors.map((one, index) => (index === slot ? color : one))
    return link.operate({
      module: 'light',
      refusals: [[!link.deviceOf('light'), '请先选择设备']],
      send: (device) => {
        const values = favoriteColors.map((one) => rgbToNumber(hexToRgb(one)!))
        return link.writeDeviceProperty('favorite_color_array', values, device)
      },
      shows: { favoriteColors },
      success: '颜色已保存',
      failure: () => '保存失败',
    })
  }

  return { toggleLight, selectLightCtrlMode, selectLightMode, selectFavoriteColor, saveCustomColor }
}
