import { computed, ref } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { useForm } from '../../composables/useForm'
import { useLeaveConfirmation } from '../../composables/useLeaveConfirmation'
import { changeAddress, createAddress, type AddressFields, type AddressView } from '../../data/shop/address'
import { findAreaByCode } from '../../data/general/region'
import { isMainlandMobile } from '../../data/users/phone-number'
import { GONE } from '../../services/endpoints/general'
import { showToast } from '../../shell/overlays'
import { usePage } from '../../shell/page'
import { closePage, pageStack, redirectTo } from '../../shell/page-stack'
import type { Region } from './RegionPicker.vue'

const addressTags = ['家', '公司', '学校', '宿舍', '朋友家', '父母家']

/**
 * Reads the address that the page should edit. Returns an empty record for a new address, or if the text is invalid.
 */
function readAddressToEdit({ mode, data }: Record<string, string>): Partial<AddressView> {
  if (mode !== 'edit' || !data) return {}
  try {
    return Object(JSON.parse(data)) as Partial<AddressView>
  } catch {
    return {}
  }
}

const getNameError = (name: string) => (name.trim() ? '' : '请输入收货人姓名')
function getPhoneError(phone: string) {
  if (!phone.trim()) return '请输入手机号码'
  return isMainlandMobile(phone) ? '' : '请输入正确的手机号码'
}
const getRegionError = (areaId: string, { region }: { region: string }) => (areaId && region ? '' : '请选择所在地区')
const getStreetError = (detail: string) => (detail.trim() ? '' : '请输入详细地址')

export function useAddressForm() {
  const page = usePage()!
  const isEditMode = page.query.mode === 'edit'
  const address = readAddressToEdit(page.query)

  const initialValues = {
    name: address.name ?? '',
    phone: address.phone ?? '',
    areaId: address.areaId ?? '',
    /** Names of the province, city and district, separated by spaces. */
    region: [address.province, address.city, address.district].filter(Boolean).join(' '),
    detail: address.detail ?? '',
    tag: address.tag ?? '',
    isDefault: !!address.isDefault,
  }
  const toAddressFields = ({ name, phone, areaId, detail, isDefault }: typeof initialValues): AddressFields => ({
    name: name.trim(),
    mobile: phone.trim(),
    areaId,
    detailAddress: detail.trim(),
    defaultStatus: isDefault,
  })
  const initialFields = toAddressFields(initialValues)

  const { values, errors, isBusy, submit, discardDraftUnlessSending } = useForm({
    initialValues,
    draftName: `address_${address.id ?? ''}`,
    rules: { name: getNameError, phone: getPhoneError, areaId: getRegionError, detail: getStreetError },
    send: saveAddress,
    onSent: closeForm,
  })

  /** Closes the page. If it is the only open page, opens the list of addresses instead. */
  function closeForm() {
    return pageStack.length > 1 || page.isClosed ? closePage(page, 1500) : redirectTo('/pagesH/address/address-list')
  }

  /** Returns the fields that the user has changed. */
  function getChangedFields(): Partial<AddressFields> {
    const currentFields = toAddressFields(values)
    return Object.fromEntries(
      Object.entries(currentFields).filter(([name, value]) => value !== initialFields[name as keyof AddressFields]),
    )
  }

  async function saveAddress(): Promise<boolean> {
    const sendNewAddress = () => createAddress(toAddressFields(values))
    const sendAddress = async () => {
      const reply = address.id ? await changeAddress(address.id, getChangedFields()) : await sendNewAddress()
      // If another phone has deleted the address, create it again, because the user wants to keep it.
      return reply.code === GONE ? sendNewAddress() : reply
    }
    const isSaved = await sendOrShowError(sendAddress, { loading: '保存中...', failed: '保存失败' })
    if (isSaved) showToast({ title: '保存成功', icon: 'success', duration: 1500 })
    return isSaved
  }
  const { leave } = useLeaveConfirmation(
    () => !isBusy.value && Object.keys(getChangedFields()).length > 0,
    discardDraftUnlessSending,
  )

  /**
   * Looks up the names of the region if only its code is known. For an unknown code, they stay empty and the user has
   * to select a region.
   */
  async function fillRegionNames() {
    const { areaId, region } = values
    const area = areaId && !region ? await findAreaByCode(areaId) : null
    if (area?.district && values.areaId === areaId) values.region = [area.province, area.city, area.district].join(' ')
  }
  void fillRegionNames()
  const setRegion = ({ areaId, names }: Region) => Object.assign(values, { areaId, region: names.join(' ') })

  /** Text of the field for the user's own tag, or null while that field is hidden. */
  const customTag = ref<string | null>(null)
  const isCustom = computed(() => !!values.tag && !addressTags.includes(values.tag))
  const tags = {
    all: addressTags,
    isCustom,
    customTag,
    selectTag(tag: string) {
      values.tag = tag
      customTag.value = null
    },
    /** Shows the field for the user's own tag. */
    openCustomTagField: () => void (customTag.value = isCustom.value ? values.tag : ''),
    saveCustomTag: () => void (values.tag = customTag.value?.trim() || values.tag),
    saveCustomTagAndCloseField() {
      const text = customTag.value?.trim()
      if (text) tags.selectTag(text)
    },
  }

  return { isEditMode, values, errors, isBusy, submit, leave, setRegion, tags }
}
