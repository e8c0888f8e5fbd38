import { ref, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useOperationsThatNeedSignIn } from '../../composables/useOperationsThatNeedSignIn'
import { useRecord } from '../../composables/useRecord'
import type { BindableDevice } from '../../data/devices/device'
import { BINDING } from '../../data/general/codes'
import type { PetRecord } from '../../data/pets/pet'
import { addObjectToSpace, listDevicesToAddToSpace, removeObjectFromSpace } from '../../data/spaces/space'
import { fillPath } from '../../services/fill-path'
import { showToast, useAskUser } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { navigateTo } from '../../shell/page-stack'
import type { Space } from './useSpace'

/**
 * Name of the open sheet. "pets" and "devices" list what is in the space, the others list what can be added. "" means
 * that no sheet is open.
 */
export type SheetName = '' | 'pets' | 'devices' | 'newPet' | 'newDevice'

/** Adds pets and devices to a space and removes them. Also holds the name of the sheet in which the user does that. */
export function usePetAndDeviceBinding(space: Space) {
  const askUser = useAskUser()
  const { run } = useOperationsThatNeedSignIn()
  const sheet = ref<SheetName>('')
  const bindableDevices = useRecord(() => listDevicesToAddToSpace(space.id), { failed: '获取设备列表失败' })

  /** Opens the sheet with the pets or devices that can be added to the space. */
  function openAddPetOrDeviceSheet(sheetName: 'newPet' | 'newDevice'): void {
    sheet.value = space.id ? sheetName : ''
    if (!space.id) showToast({ title: '空间信息加载中，请稍后' })
  }

  // The user has tapped "添加设备" (add device) on the home tab. Opens the sheet as soon as the space is loaded.
  if (usePage()!.query.sheet === 'newDevice') {
    watch(
      () => space.deviceCount === 0,
      () => openAddPetOrDeviceSheet('newDevice'),
      { once: true },
    )
  }

  /** Removes a pet or device from the space after the user has confirmed. */
  async function confirmDeleteBind(petOrDeviceId: string | number, isDevice: boolean): Promise<void> {
    const typeName = isDevice ? '设备' : '宠物'
    const requestRemoval = () => removeObjectFromSpace(space.id, isDevice ? BINDING.DEVICE : BINDING.PET, petOrDeviceId)
    const isUnbound = await askUser({
      title: `解绑${typeName}`,
      content: `确定要解绑该${typeName}？此操作不可恢复。`,
      theme: 'error',
      onConfirm: requestRemoval,
      failed: '解绑失败',
    })
    if (!isUnbound) return
    showToast({ title: '解除绑定成功', icon: 'success' })
    await space.refreshContents()
  }

  async function addDeviceToSpace({ deviceId, id, deviceNo }: BindableDevice): Promise<void> {
    const objectId = deviceId || id || deviceNo
    if (!objectId) return showToast({ title: '设备ID不存在' })
    const texts = { loading: '绑定中...', failed: '绑定失败' }
    if (!(await sendOrShowError(() => addObjectToSpace(space.id, BINDING.DEVICE, objectId), texts))) return
    showToast({ title: '设备绑定成功', icon: 'success' })
    sheet.value = ''
    await space.refreshContents()
  }

  /** Adds the selected pet to the space. */
  async function handlePetSelected(petToAdd: PetRecord): Promise<void> {
    if (!(await sendOrShowError(() => addObjectToSpace(space.id, BINDING.PET, petToAdd.id), { failed: '添加失败' })))
      return
    showToast({ title: '添加成功', icon: 'success' })
    sheet.value = 'pets'
    void space.refreshContents()
  }

  return {
    sheet,
    bindableDevices,
    openAddPetOrDeviceSheet,
    confirmDeleteBind,
    bindDeviceToSpace: (device: BindableDevice) => run('bind', () => addDeviceToSpace(device)),
    handlePetSelected,
    goToAddDevice: () =>
      void navigateTo(fillPath('/pagesC/device/add-device/add-device', { spaceId: space.id || undefined })),
  }
}

export type PetAndDeviceBinding = ReturnType<typeof usePetAndDeviceBinding>
