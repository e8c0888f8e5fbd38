import { onScopeDispose, ref, shallowRef } from 'vue'
import { BINDING } from '../../data/general/codes'
import type { BindableDevice } from '../../data/devices/device'
import type { PetRecord } from '../../data/pets/pet'
import { bindToSpace, listDevicesForBinding, unbindFromSpace } from '../../data/spaces/space'
import { fillPath } from '../../services/fill-path'
import { messageOf, succeeded, type ApiResponse } from '../../services/reply'
import { ask, hideSpinner, showToast } from '../../shell/overlays'
import { navigateTo } from '../../shell/page-stack'
import type { Space } from './useSpace'

/** One sheet at a time: the lists of what lives in the space, and of what could move in. */
export type Sheet = '' | 'pets' | 'devices' | 'newPet' | 'newDevice'

/** A new binding takes the backend a moment to pass on to the device's records. */
const SETTLE = 1000

/** Who and what lives in the space, and how that changes. */
export function useBindings(space: Space) {
  const sheet = ref<Sheet>('')
  const bindableDevices = shallowRef<BindableDevice[]>([])

  function knowsSpace(otherwise: string): boolean {
    if (!space.id) showToast({ title: otherwise, type: 'warning', simple: true })
    return !!space.id
  }

  /** A spinner while it works, and why it failed. Null then. */
  async function attempt<T>(call: Promise<ApiResponse<T>>, failure: string): Promise<ApiResponse<T> | null> {
    showToast({ type: 'loading', centered: true })
    const reply = await call.catch((reason: unknown) => reason as ApiResponse<T>)
    if (succeeded(reply)) {
      hideSpinner()
      return reply
    }
    showToast({ title: messageOf(reply, failure), type: 'error', simple: true })
    return null
  }

  async function confirmDeleteBind(objectId: string | number, isDevice: boolean): Promise<void> {
    const kind = isDevice ? '设备' : '宠物'
    const question = { title: `解绑${kind}`, content: `确定要解绑该${kind}？此操作不可恢复。` }
    if (!(await ask({ ...question, theme: 'error' }))) return
    const type = isDevice ? BINDING.DEVICE : BINDING.PET
    if (!(await attempt(unbindFromSpace(space.id, type, objectId), '解绑失败'))) return
    showToast({ title: '解除绑定成功', icon: 'success' })
    await space.refreshContents()
  }

  async function showAddDeviceDialog(): Promise<void> {
    sheet.value = ''
    if (!knowsSpace('空间信息不完整')) return
    const reply = await attempt(listDevicesForBinding(space.id), '获取设备列表失败')
    if (!reply) return
    bindableDevices.value = reply.data ?? []
    sheet.value = 'newDevice'
  }

  let settling: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(settling))

  let isBinding = false
  async function bindDeviceToSpace({ deviceId, id, deviceNo }: BindableDevice): Promise<void> {
    const objectId = deviceId || id || deviceNo
    if (isBinding || !knowsSpace('空间信息不完整')) return
    if (!objectId) return showToast({ title: '设备ID不存在', type: 'warning', simple: true })
    isBinding = true
    const isBound = await attempt(bindToSpace(space.id, BINDING.DEVICE, objectId), '绑定失败')
    isBinding = false
    if (!isBound) return
    showToast({ title: '设备绑定成功', type: 'success', simple: true })
    sheet.value = ''
    settling = setTimeout(space.refreshContents, SETTLE)
  }

  /** True when the pet has moved in. */
  async function handlePetSelected({ id }: PetRecord): Promise<boolean> {
    if (!(await attempt(bindToSpace(space.id, BINDING.PET, id), '添加失败'))) return false
    showToast({ title: '添加成功', type: 'success', centered: true })
    sheet.value = 'pets'
    void space.refreshContents()
    return true
  }

  return {
    sheet,
    bindableDevices,
    confirmDeleteBind,
    showAddDeviceDialog,
    bindDeviceToSpace,
    handlePetSelected,

    addPetToSpace(): void {
      sheet.value = knowsSpace('空间信息加载中，请稍后') ? 'newPet' : ''
    },

    goToAddDevice: () =>
      void navigateTo(fillPath('/pagesC/device/add-device/add-device', { spaceId: space.id || undefined })),
  }
}

export type Bindings = ReturnType<typeof useBindings>
