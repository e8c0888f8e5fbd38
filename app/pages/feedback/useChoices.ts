import { computed, ref, shallowRef } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { listDevices } from '../../data/devices/device-management'
import type { DictItem } from '../../data/general/dictionary'
import { $getDict } from '../../services/dictionary'
import { showToast } from '../../shell/overlays'
import { onLoad } from '../../shell/page'

/** Of the choices that name no device. */
export const NO_DEVICE = '-1'

/** Devices of one name are told apart by the end of their ids. */
function nameApart(devices: { id?: string; name?: string }[]): { id: string; name: string }[] {
  const names = devices.map(({ name }) => name || '未命名设备')
  return devices.map(({ id = '' }, index) => {
    const name = names[index]
    const isAlone = names.indexOf(name) === names.lastIndexOf(name)
    return { id, name: isAlone ? name : `${name} (${id.slice(-4)})` }
  })
}

/** What a feedback is about: the kind of trouble, and perhaps a device. */
export function useChoices(values: { sceneType: string; sceneName: string; deviceId: string; deviceName: string }) {
  const choosing = ref<'sceneType' | 'device'>()

  const sceneTypes = shallowRef<DictItem[]>([])
  const loadSceneTypes = async () => void (sceneTypes.value = await $getDict('opinion_feedback_scene_type'))

  const devices = useRecord(() => listDevices({ pageNo: 1, pageSize: 100 }))
  const deviceOptions = computed(() => {
    const known = devices.data.value?.data
    if (known) return [...nameApart(known), { id: NO_DEVICE, name: '不涉及具体设备/以上都不包含' }]
    return [{ id: NO_DEVICE, name: devices.errorMessage.value ? '加载失败，无绑定设备' : '暂无在线设备' }]
  })

  onLoad(() => {
    // So that both are there by the time they are wanted.
    void loadSceneTypes()
    void devices.refresh()
  })

  return {
    choosing,
    sceneTypeOptions: computed(() => sceneTypes.value.map(({ label }) => label)),
    deviceOptions: computed(() => deviceOptions.value.map(({ name }) => name)),
    async chooseSceneType() {
      if (!sceneTypes.value.length) await loadSceneTypes()
      if (sceneTypes.value.length) choosing.value = 'sceneType'
      else showToast({ title: '加载失败，请稍后重试' })
    },
    async chooseDevice() {
      if (!devices.isKnown.value) await devices.refresh()
      choosing.value = 'device'
    },
    takeSceneType([name]: string[]) {
      values.sceneType = sceneTypes.value.find(({ label }) => label === name)!.value
      values.sceneName = name
    },
    takeDevice([name]: string[]) {
      values.deviceId = deviceOptions.value.find((device) => device.name === name)!.id
      values.deviceName = name
    },
  }
}
