import { onScopeDispose } from 'vue'
import { chooseImages } from '../../../services/media-choice'
import { getUploadErrorMessage } from '../../../services/reply'
import { getUploadedUrl, findMovedFiles, uploadFileOnce } from '../../../services/uploaded-files'
import { saveChosenFile } from '../../../shell/files'
import { log } from '../../../shell/log'
import { isConnected, onNetworkChange } from '../../../shell/network'
import { showToast } from '../../../shell/overlays'
import type { useArticleEditor } from './useArticleEditor'

/** A picture is part of the text at once and travels to the backend meanwhile. */
export function useArticlePictures(text: ReturnType<typeof useArticleEditor>) {
  const send = (path: string) => uploadFileOnce(path, 'article')

  async function upload(path: string): Promise<void> {
    try {
      await send(path)
    } catch (failure) {
      log('warn', 'pages/publishing', failure)
      showToast({ title: getUploadErrorMessage(failure, '图片上传失败') })
    }
  }
  const sendRest = () => text.localPictures().forEach((path) => void upload(path))
  onScopeDispose(onNetworkChange(() => isConnected() && sendRest()))

  async function chooseImage(): Promise<void> {
    try {
      const path = await saveChosenFile((await chooseImages({ count: 1 }))[0])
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
      const paths = text.localPictures()
      const pathNow = await findMovedFiles(paths)
      text.removePictures(paths.filter((path) => !pathNow(path)))
      for (const path of paths) if (pathNow(path) !== path) text.replacePicture(path, pathNow(path))
      sendRest()
    },
    /** The text as others can read it. Fails when a picture does not get through. */
    async getPublicHtml(): Promise<string> {
      const paths = text.localPictures()
      for (const path of paths) await send(path)
      const addressIn = (html: string, path: string) =>
        html.replaceAll(path, () => getUploadedUrl(path).replaceAll('&', '&amp;'))
      return paths.reduce(addressIn, text.getHtml())
    },
  }
}
