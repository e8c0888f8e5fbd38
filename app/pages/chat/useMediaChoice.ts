import { chooseImages, chooseVideo } from '../../services/media-choice'
import { log } from '../../shell/log'
import type { MediaSource } from '../../shell/media'
import { showToast } from '../../shell/overlays'

const MAX_PICTURES = 9
const MAX_VIDEO_SECONDS = 10

/** Returns functions that let the user choose or take pictures and videos, and then pass the files to `sendFiles`. */
export function useMediaChoice(sendFiles: (messageType: 'IMAGE' | 'LIVE_PHOTO', paths: string[]) => Promise<void>) {
  // The functions for choosing files show errors to the user themselves.
  const logError = (error: unknown) => log('warn', 'pages/chat', '选择失败:', error)

  async function chooseAndSendPictures(count: number, source: MediaSource) {
    const allowedExtensions = ['jpg', 'jpeg', 'png', 'heic']
    const paths = await chooseImages({ count, sizeType: ['compressed'], sourceType: [source], allowedExtensions })
    if (paths.length > count) showToast({ title: `最多只能选择${count}张图片`, duration: 2000 })
    await sendFiles('IMAGE', paths.slice(0, count))
  }

  return {
    sendPicturesFromAlbum: () => chooseAndSendPictures(MAX_PICTURES, 'album').catch(logError),
    sendPictureFromCamera: () => chooseAndSendPictures(1, 'camera').catch(logError),
    async sendVideoFromAlbum() {
      try {
        const { tempFilePath } = await chooseVideo({ sourceType: ['album'], maxDuration: MAX_VIDEO_SECONDS })
        await sendFiles('LIVE_PHOTO', [tempFilePath])
      } catch (error) {
        logError(error)
      }
    },
  }
}
