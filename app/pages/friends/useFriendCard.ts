import { onScopeDispose, readonly, ref } from 'vue'
import { buildAddFriendLink, loadUser, type StoredUser } from '../../data/users/user'
import { $staticUrl } from '../../services/environment'
import { getCachedImageUrl } from '../../services/image-cache'
import { getUserInfo } from '../../services/session'
import { oneAtATime } from '../../services/one-at-a-time'
import { removeLocalFile } from '../../shell/files'
import { log } from '../../shell/log'
import { showToast } from '../../shell/overlays'
import { DEFAULT_AVATAR, drawFriendCard } from './friend-card'

/** Draws the signed-in user's friend card. */
export function useFriendCard() {
  /** Local URL of the picture, or "" until it is drawn. */
  const generatedImageUrl = ref('')
  /** The link in the card's QR code. */
  const qrcodeUrl = ref('')

  async function drawOwnFriendCard() {
    const owner = getUserInfo<StoredUser>() ?? (await loadUser().catch(() => null))?.data
    if (!owner?.id) return showToast({ title: '用户信息加载失败' })
    qrcodeUrl.value = buildAddFriendLink(owner.id)
    const picture = await drawFriendCard({
      userUid: String(owner.id),
      userNickname: owner.nickname || 'Varnelle用户',
      userAvatar: String(getCachedImageUrl($staticUrl(owner.avatar))) || DEFAULT_AVATAR,
      qrcodeUrl: qrcodeUrl.value,
    })
    generatedImageUrl.value = URL.createObjectURL(picture)
  }

  const { run: prepareQRCodeData, isRunning: isDrawing } = oneAtATime(() =>
    drawOwnFriendCard().catch((error) => log('error', 'friends', '生成二维码失败:', error)),
  )

  // Keeps the picture for a minute, because the phone may still be saving it.
  onScopeDispose(() => setTimeout(() => removeLocalFile(generatedImageUrl.value), 60_000))

  return {
    generatedImageUrl: readonly(generatedImageUrl),
    isDrawing,
    qrcodeUrl,
    prepareQRCodeData,
  }
}
