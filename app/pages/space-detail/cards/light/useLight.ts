import { readReport } from '../../device-link/card-state'
import type { DeviceLink, Refusal } from '../../device-link/types'
import type { CardHost } from '../host'

/** The main light: its switch, the lamp that the controls mean, its favourite colours. */
export function useLight(link: DeviceLink, { trackOperation }: Pick<CardHost, 'trackOperation'>) {
  const { cards } = link
  const offline = (): Refusal => [!link.isModuleOnline('light'), '设备离线，无法操作']

  function toggleLight() {
    const device = link.deviceOf('light')
    const isOn = !cards.lightStatus
    return link.operate({
      module: 'light',
      device,
      refusals: [offline(), [!link.hasProperty('light_on'), '设备不支持灯光控制']],
      lock: { flag: 'isTogglingLight', release: 2000 },
      marks: true,
      send: () => link.writeDeviceProperty('light_on', isOn, device),
      shows: { lightStatus: isOn, deviceLightStatus: isOn },
      success: { type: 'light', switchState: isOn },
      failure: (message) => message || '操作失败',
    })
  }

  /** 0 both, 1 left, 2 right. Each has its own colour and brightness, which the device answers with. */
  function selectLightCtrlMode(mode: number) {
    const device = link.deviceOf('light')
    return link.operate({
      module: 'light',
      device,
      refusals: [
        offline(),
        [!link.hasProperty('light_ctrl_sele_silent'), '设备不支持灯光双控'],
        [mode === cards.lightCtrlSeleSilent],
      ],
      lock: { flag: 'isSelectingLightCtrlMode', release: 1000 },
      marks: true,
      send: () => link.writeDeviceProperty('light_ctrl_sele_silent', mode, device),
      shows: ({ data }) =>
        data?.[0]
          ? { ...readReport('light', data[0]), lightCtrlSeleSilent: mode, deviceLightCtrlSeleSilent: mode }
          : null,
    })
  }

  async function selectFavoriteColor(index: number): Promise<void> {
    const device = link.deviceOf('light')
    const color = cards.favoriteColors[index]
    const isDone = await link.operate({
      module: 'light',
      device,
      refusals: [[!device, '请先选择设备'], offline()],
      send: () => link.writeDeviceProperty('favorite_color_index', index, device),
      shows: { favoriteColorIndex: index, customLightColor: color },
      success: { message: '设置成功', duration: 1000 },
      failure: () => '设置失败',
    })
    if (!isDone) return
    trackOperation('light', 'preset', { preset_id: index, preset_name: color ? `收藏${index + 1}` : '未知' })
  }

  return { toggleLight, selectLightCtrlMode, selectFavoriteColor }
}
