import { computed, ref, shallowRef } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { listDevices } from '../../data/devices/device-management'
import type { DictItem } from '../../data/general/dictionary'
import { $getDict } from '../../services/dictionary'
import { showToast } from '../../shell/overlays'
import { onLoad } from '../../shell/page'

/** Id of the options that aren't devices, such as "the problem doesn't concern a device". */
export const NO_DEVICE = '-1'

/** Returns the ids and names of devices. If several have the same name, adds the last characters of their ids. */
function giveUniqueNames(devices: { id?: string; name?: string }[]): { id: string; name: string }[] {
  const names = devices.map(({ name }) => name || '未命名设备')
  return devices.map(({ id = '' }, index) => {
    const name = names[index]
    const isUnique = names.indexOf(name) === names.lastIndexOf(name)
    return { id, name: isUnique ? name : `${name} (${id.slice(-4)})` }
  })
}

/** Provides the options from which the user selects the type of problem and the device that the feedback is about. */
export function useFeedbackOptions(values: {
  sceneType: string
  sceneName: string
  deviceId: string
  deviceName: string
}) {
  /** The sheet with options that is open. */
  const openSheet = ref<'sceneType' | 'device'>()

  const problemTypes = shallowRef<DictItem[]>([])
  const loadProblemTypes = async () => void (problemTypes.value = await $getDict('opinion_feedback_scene_type'))

  const devices = useRecord(() => listDevices({ pageNo: 1, pageSize: 100 }))
  const deviceOptions = computed(() => {
    const loadedDevices = devices.data.value?.data
    if (loadedDevices)
      return [...giveUniqueNames(loadedDevices), { id: NO_DEVICE, name: '不涉及具体设备/以上都不包含' }]
    return [{ id: NO_DEVICE, name: devices.errorMessage.value ? '加载失败，无绑定设备' : '暂无在线设备' }]
  })

  /** Loads the options in advance, so that they are ready when the user opens one of the sheets. */
  function preloadOptions() {
    void loadProblemTypes()
    void devices.refresh()
  }
  onLoad(preloadOptions)

  return {
    openSheet,
    sceneTypeOptions: computed(() => problemTypes.value.map(({ label }) => label)),
    deviceOptions: computed(() => deviceOptions.value.map(({ name }) => name)),
    async openProblemTypeSheet() {
      if (!problemTypes.value.length) await loadProblemTypes()
      if (problemTypes.value.length) openSheet.value = 'sceneType'
      else showToast({ title: '加载失败，请稍后重试' })
    },
    async openDeviceSheet() {
      if (!devices.isKnown.value) await devices.refresh()
      openSheet.value = 'device'
    },
    selectProblemType([name]: string[]) {
      values.sceneType = problemTypes.value.find(({ label }) => label === name)!.value
      values.sceneName = name
    },
    selectDevice([name]: string[]) {
      values.deviceId = deviceOptions.value.find((device) => device.name === name)!.id
      values.deviceName = name
    },
  }
}
