import { onScopeDispose } from 'vue'
import { chooseImages } from '../../../services/media-choice'
import { getUploadErrorMessage } from '../../../services/reply'
import { getUploadedUrl, findCurrentPaths, uploadFileOnce } from '../../../services/uploaded-files'
import { saveChosenFile } from '../../../shell/files'
import { log } from '../../../shell/log'
import { isConnected, onNetworkChange } from '../../../shell/network'
import { showToast } from '../../../shell/overlays'
import type { useArticleEditor } from './useArticleEditor'

/** Adds pictures to the text of an article. A picture appears at once and is uploaded in the background. */
export function useArticlePictures(textEditor: ReturnType<typeof useArticleEditor>) {
  const uploadPicture = (path: string) => uploadFileOnce(path, 'article')

  async function uploadPictureOrShowError(path: string): Promise<void> {
    try {
      await uploadPicture(path)
    } catch (error) {
      log('warn', 'pages/publishing', error)
      showToast({ title: getUploadErrorMessage(error, '图片上传失败') })
    }
  }
  const uploadLocalPictures = () => textEditor.getLocalPictures().forEach((path) => void uploadPictureOrShowError(path))
  onScopeDispose(onNetworkChange(() => isConnected() && uploadLocalPictures()))

  async function chooseImage(): Promise<void> {
    try {
      const path = await saveChosenFile((await chooseImages({ count: 1 }))[0])
      textEditor.insertPicture(path)
      void uploadPictureOrShowError(path)
    } catch (error) {
      // `chooseImages` has already shown the error to the user.
      log('info', 'pages/publishing', error)
    }
  }

  return {
    chooseImage,
    /** Updates the pictures of a restored draft: removes those whose files are lost, and uploads the others. */
    async restorePictures(): Promise<void> {
      const paths = textEditor.getLocalPictures()
      const getCurrentPath = await findCurrentPaths(paths)
      textEditor.removePictures(paths.filter((path) => !getCurrentPath(path)))
      for (const path of paths) if (getCurrentPath(path) !== path) textEditor.replacePicture(path, getCurrentPath(path))
      uploadLocalPictures()
    },
    /** Returns the HTML of the article with the URLs of the uploaded pictures. Rejects if an upload fails. */
    async uploadPicturesAndGetHtml(): Promise<string> {
      const paths = textEditor.getLocalPictures()
      for (const path of paths) await uploadPicture(path)
      const replacePathWithUrl = (html: string, path: string) =>
        html.replaceAll(path, () => getUploadedUrl(path).replaceAll('&', '&amp;'))
      return paths.reduce(replacePathWithUrl, textEditor.getHtml())
    },
  }
}
