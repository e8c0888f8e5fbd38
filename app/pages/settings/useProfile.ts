import { reactive } from 'vue'
import { sendOrShowError, sendAndGetError } from '../../composables/send-or-show-error'
import {
  pendingPictures,
  addPendingPicture,
  removePendingPicture,
  uploadPendingPicture,
} from '../../data/general/pending-pictures'
import { SEX } from '../../data/general/codes'
import { getDisplayFields, updateUser, type ProfileChange } from '../../data/users/user'
import { chooseImages, askForMediaSource } from '../../services/media-choice'
import { getUserInfo, patchUserInfo } from '../../services/session'
import { oneAtATime } from '../../services/one-at-a-time'
import { showActionSheet, showLoading, showToast, useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import { usePage } from '../../shell/page'

/** The texts of the record, each changed in a dialog of its own. */
const TEXTS = {
  nickname: { title: '修改昵称', placeholder: '请输入新昵称', icon: 'ri:emotion-line', maxlength: 20 },
  signature: { title: '修改个性签名', placeholder: '请输入个性签名', icon: 'ri:quill-pen-line', maxlength: 50 },
}
type TextField = keyof typeof TEXTS

const SEXES = [
  { text: '男', icon: 'ri:men-line', sex: SEX.MALE },
  { text: '女', icon: 'ri:women-line', sex: SEX.FEMALE },
  { text: '保密', icon: 'ri:lock-line', sex: SEX.UNKNOWN },
]

function showSaved(change: ProfileChange) {
  patchUserInfo({ ...change, ...getDisplayFields({ ...getUserInfo(), ...change }) })
  showToast({ title: '保存成功', icon: 'success' })
}

/** What users change of their own record. */
export function useProfile() {
  const page = usePage()!
  const askUser = useAskUser()
  /** What was typed stays in the open dialog until it is saved. */
  const { run: saveText, isRunning: loading } = oneAtATime(async (text: string): Promise<void> => {
    if (await save({ [textDialog.field]: text })) textDialog.visible = false
  })
  const textDialog = reactive({
    ...TEXTS.nickname,
    field: 'nickname' as TextField,
    initialValue: '',
    visible: false,
    loading,
  })

  /** True once the backend has agreed. */
  async function save(change: ProfileChange, loading?: string): Promise<boolean> {
    const isSaved = await sendOrShowError(() => updateUser(change), {
      loading,
      failed: '保存失败，请重试',
      refused: '',
    })
    if (isSaved) showSaved(change)
    return isSaved
  }

  function openTextDialog(field: TextField, initialValue = '') {
    Object.assign(textDialog, TEXTS[field], { field, initialValue, visible: true })
  }

  async function changeAvatar() {
    const source = await askForMediaSource()
    if (!source) return
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await addPendingPicture('avatar', picture)
    } catch (error) {
      // The user has been told.
      return log('warn', 'pages/settings', '选择头像失败:', error)
    }
    await sendAvatar()
  }

  /** It has got through by itself meanwhile. */
  const isMoot = () => !pendingPictures.has('avatar')

  /** A picture that did not get through can be sent again. */
  async function sendAvatar(): Promise<void> {
    const endLoading = showLoading('上传中...')
    const trouble = await sendAndGetError(async () => (await uploadPendingPicture('avatar')) ?? undefined, {
      failed: '上传失败，请重试',
    })
    endLoading()
    if (trouble === null) showToast({ title: '保存成功', icon: 'success' })
    else if (page.isClosed) showToast({ title: '头像还没有传上去，稍后会再试' })
    else if (await askUser({ title: '头像没有保存', content: trouble, confirmText: '重试', isObsolete: isMoot }))
      await sendAvatar()
    else if (!isMoot()) removePendingPicture('avatar')
  }

  async function changeSex() {
    const choice = await showActionSheet(SEXES)
    if (choice >= 0) await save({ sex: SEXES[choice]!.sex }, '保存中...')
  }

  return { textDialog, openTextDialog, saveText, changeAvatar, changeSex }
}
