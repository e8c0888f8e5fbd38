import { onScopeDispose } from 'vue'
import { chooseImages, findLost } from '../../../services/media-choice'
import { keepFile } from '../../../shell/files'
import { log } from '../../../shell/log'
import { isConnected, onNetworkChange } from '../../../shell/network'
import { showToast } from '../../../shell/overlays'
import { createPictureSender } from '../picture-sender'
import type { useArticleEditor } from './useArticleEditor'

/**
 * A picture is part of the text at once and travels to the backend meanwhile. In the text it stays the one on the phone
 * until the article is published: the backend keeps no picture for days that is in none.
 */
export function useArticlePictures(text: ReturnType<typeof useArticleEditor>) {
  const send = createPictureSender('article')

  async function sendAndReplace(path: string): Promise<void> {
    const url = await send(path)
    // Else it would be gone from the page until it has come back.
    const picture = new Image()
    picture.src = url
    await picture.decode().catch(() => {})
    text.replacePicture(path, url)
  }

  async function upload(path: string): Promise<void> {
    try {
      await send(path)
    } catch (failure) {
      log('warn', 'pages/publishing', failure)
      showToast({ title: '图片上传失败' })
    }
  }
  const sendRest = () => text.localPictures().forEach((path) => void upload(path))
  onScopeDispose(onNetworkChange(() => isConnected() && sendRest()))

  async function chooseImage(): Promise<void> {
    try {
      const path = await keepFile((await chooseImages({ count: 1 }))[0])
      text.insertPicture(path)
      void upload(path)
    } catch (failure) {
      // The chooser has told the user.
      log('info', 'pages/publishing', failure)
    }
  }

  return {
    chooseImage,
    /** After a draft was restored: what the phone no longer has goes, the rest is sent. */
    async takeUp(): Promise<void> {
      text.removePictures(await findLost(text.localPictures()))
      sendRest()
    },
    /** Before the article is published. Fails when a picture does not get through. */
    async arrive(): Promise<void> {
      for (const path of text.localPictures()) await sendAndReplace(path)
    },
  }
}
