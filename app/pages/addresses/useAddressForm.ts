import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useForm } from '../../composables/useForm'
import { useLeaveQuestion } from '../../composables/useLeaveQuestion'
import { changeAddress, createAddress, type AddressFields, type AddressView } from '../../data/shop/address'
import { findAreaByCode } from '../../data/general/region'
import { isMainlandMobile } from '../../data/users/phone-number'
import { GONE } from '../../services/endpoints/general'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage, pageStack, redirectTo } from '../../shell/page-stack'
import type { Region } from './RegionPicker.vue'

const addressTags = ['家', '公司', '学校', '宿舍', '朋友家', '父母家']

/** The address that the page was opened with; one that cannot be read counts as none. */
function readAddress({ mode, data }: Record<string, string>): Partial<AddressView> {
  if (mode !== 'edit' || !data) return {}
  try {
    return Object(JSON.parse(data)) as Partial<AddressView>
  } catch {
    return {}
  }
}

export function useAddressForm() {
  const page = usePage()!
  const isEditMode = page.query.mode === 'edit'
  const address = readAddress(page.query)

  const start = {
    name: address.name ?? '',
    phone: address.phone ?? '',
    areaId: address.areaId ?? '',
    /** The three names. */
    region: [address.province, address.city, address.district].filter(Boolean).join(' '),
    detail: address.detail ?? '',
    tag: address.tag ?? '',
    isDefault: !!address.isDefault,
  }
  const fieldsOf = ({ name, phone, areaId, detail, isDefault }: typeof start): AddressFields => ({
    name: name.trim(),
    mobile: phone.trim(),
    areaId,
    detailAddress: detail.trim(),
    defaultStatus: isDefault,
  })
  const before = fieldsOf(start)

  const {
    values,
    errors,
    isBusy,
    submit,
    discardDraftUnlessSending: giveUp,
  } = useForm({
    initialValues: start,
    draftName: `address_${address.id ?? ''}`,
    rules: {
      name: (name) => (name.trim() ? '' : '请输入收货人姓名'),
      phone(phone) {
        if (!phone.trim()) return '请输入手机号码'
        return isMainlandMobile(phone) ? '' : '请输入正确的手机号码'
      },
      areaId: (areaId, { region }) => (areaId && region ? '' : '请选择所在地区'),
      detail: (detail) => (detail.trim() ? '' : '请输入详细地址'),
    },
    send: saveAddress,
    // Opened by itself, it gives way to the list.
    onSent: () =>
      pageStack.length > 1 || page.isClosed ? closePage(page, 1500) : redirectTo('/pagesH/address/address-list'),
  })

  /** Of an address that exists, what the user has changed. */
  function changes(): Partial<AddressFields> {
    const now = fieldsOf(values)
    return Object.fromEntries(
      Object.entries(now).filter(([name, value]) => value !== before[name as keyof AddressFields]),
    )
  }

  async function saveAddress(): Promise<boolean> {
    const create = () => createAddress(fieldsOf(values))
    const save = async () => {
      const reply = address.id ? await changeAddress(address.id, changes()) : await create()
      // Another phone has deleted it. What the user has written here is the last word.
      return reply.code === GONE ? create() : reply
    }
    const isSaved = await sendOrShowError(save, { loading: '保存中...', failed: '保存失败' })
    if (isSaved) showToast({ title: '保存成功', icon: 'success', duration: 1500 })
    return isSaved
  }
  const { leave } = useLeaveQuestion(() => !isBusy.value && Object.keys(changes()).length > 0, giveUp)

  /** A code that is nowhere gives no region; the user has to choose one. */
  async function nameRegion() {
    const { areaId, region } = values
    const found = areaId && !region ? await findAreaByCode(areaId) : null
    if (found?.district && values.areaId === areaId)
      values.region = [found.province, found.city, found.district].join(' ')
  }
  void nameRegion()
  const chooseRegion = ({ areaId, names }: Region) => Object.assign(values, { areaId, region: names.join(' ') })

  /** What is being typed; null while the field is closed. */
  const customText = ref<string | null>(null)
  const isCustom = computed(() => !!values.tag && !addressTags.includes(values.tag))
  const tags = {
    all: addressTags,
    isCustom,
    customText,
    select(tag: string) {
      values.tag = tag
      customText.value = null
    },
    showCustomInput: () => void (customText.value = isCustom.value ? values.tag : ''),
    takeCustom: () => void (values.tag = customText.value?.trim() || values.tag),
    confirmCustom() {
      const text = customText.value?.trim()
      if (text) tags.select(text)
    },
  }

  return { isEditMode, values, errors, isBusy, submit, leave, chooseRegion, tags }
}
