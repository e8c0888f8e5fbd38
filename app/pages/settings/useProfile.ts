import { reactive } from 'vue'
import { sendOrShowError, sendAndGetError } from '../../composables/send-or-show-error'
import {
  pendingPictures,
  addPendingPicture,
  removePendingPicture,
  uploadPendingPicture,
} from '../../data/general/pending-pictures'
import { SEX } from '../../data/general/codes'
import { formatProfileTexts, updateUser, type ProfileChange } from '../../data/users/user'
import { chooseImages, askForMediaSource } from '../../services/media-choice'
import { getUserInfo, patchUserInfo } from '../../services/session'
import { oneAtATime } from '../../services/one-at-a-time'
import { showActionSheet, showLoading, showToast, useAskUser } from '../../shell/overlays'
import { log } from '../../shell/log'
import { usePage } from '../../shell/page'

/** The texts that the user can change, each in its own dialog. */
const TEXT_DIALOGS = {
  nickname: { title: '修改昵称', placeholder: '请输入新昵称', icon: 'ri:emotion-line', maxlength: 20 },
  signature: { title: '修改个性签名', placeholder: '请输入个性签名', icon: 'ri:quill-pen-line', maxlength: 50 },
}
type TextField = keyof typeof TEXT_DIALOGS

const SEX_OPTIONS = [
  { text: '男', icon: 'ri:men-line', sex: SEX.MALE },
  { text: '女', icon: 'ri:women-line', sex: SEX.FEMALE },
  { text: '保密', icon: 'ri:lock-line', sex: SEX.UNKNOWN },
]

function showProfileChange(change: ProfileChange) {
  patchUserInfo({ ...change, ...formatProfileTexts({ ...getUserInfo(), ...change }) })
  showToast({ title: '保存成功', icon: 'success' })
}

/** Provides the operations with which users change their own profile. */
export function useProfile() {
  const page = usePage()!
  const askUser = useAskUser()
  /** Saves the text of the open dialog. The dialog stays open with its text if that fails. */
  const { run: saveText, isRunning: loading } = oneAtATime(async (text: string): Promise<void> => {
    if (await saveProfile({ [textDialog.field]: text })) textDialog.visible = false
  })
  const textDialog = reactive({
    ...TEXT_DIALOGS.nickname,
    field: 'nickname' as TextField,
    initialValue: '',
    visible: false,
    loading,
  })

  /** Saves changes of the profile. Resolves to true if that has succeeded. */
  async function saveProfile(change: ProfileChange, loadingText?: string): Promise<boolean> {
    const isSaved = await sendOrShowError(() => updateUser(change), {
      loading: loadingText,
      failed: '保存失败，请重试',
      refused: '',
    })
    if (isSaved) showProfileChange(change)
    return isSaved
  }

  function openTextDialog(field: TextField, initialValue = '') {
    Object.assign(textDialog, TEXT_DIALOGS[field], { field, initialValue, visible: true })
  }

  async function changeAvatar() {
    const source = await askForMediaSource()
    if (!source) return
    try {
      const [picture] = await chooseImages({ sourceType: [source] })
      await addPendingPicture('avatar', picture)
    } catch (error) {
      // A toast has already shown the error to the user.
      return log('warn', 'pages/settings', '选择头像失败:', error)
    }
    await uploadAvatar()
  }

  /** Whether an automatic retry has already uploaded the avatar. */
  const isAvatarUploaded = () => !pendingPictures.has('avatar')

  /** Uploads the new avatar. If that fails, asks the user whether to try again. */
  async function uploadAvatar(): Promise<void> {
    const endLoading = showLoading('上传中...')
    const errorMessage = await sendAndGetError(async () => (await uploadPendingPicture('avatar')) ?? undefined, {
      failed: '上传失败，请重试',
    })
    endLoading()
    if (errorMessage === null) showToast({ title: '保存成功', icon: 'success' })
    else if (page.isClosed) showToast({ title: '头像还没有传上去，稍后会再试' })
    else if (
      await askUser({
        title: '头像没有保存',
        content: errorMessage,
        confirmText: '重试',
        isObsolete: isAvatarUploaded,
      })
    )
      await uploadAvatar()
    else if (!isAvatarUploaded()) removePendingPicture('avatar')
  }

  async function changeSex() {
    const choice = await showActionSheet(SEX_OPTIONS)
    if (choice >= 0) await saveProfile({ sex: SEX_OPTIONS[choice]!.sex }, '保存中...')
  }

  return { textDialog, openTextDialog, saveText, changeAvatar, changeSex }
}
