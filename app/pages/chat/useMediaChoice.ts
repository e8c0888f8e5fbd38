import { chooseImages, chooseVideo } from '../../services/media-choice'
import { log } from '../../shell/log'
import type { MediaSource } from '../../shell/media'
import { showToast } from '../../shell/overlays'

const MOST = 9
/** Seconds. */
const LONGEST_FILM = 10

/** Lets the user choose what to send; `send` gets the files on this phone. */
export function useMediaChoice(send: (messageType: 'IMAGE' | 'LIVE_PHOTO', paths: string[]) => Promise<void>) {
  // The choosers tell the user themselves what they have refused.
  const note = (failure: unknown) => log('warn', 'pages/chat', '选择失败:', failure)

  async function pictures(count: number, source: MediaSource) {
    const allowedExtensions = ['jpg', 'jpeg', 'png', 'heic']
    const paths = await chooseImages({ count, sizeType: ['compressed'], sourceType: [source], allowedExtensions })
    if (paths.length > count) showToast({ title: `最多只能选择${count}张图片`, duration: 2000 })
    await send('IMAGE', paths.slice(0, count))
  }

  return {
    choosePictures: () => pictures(MOST, 'album').catch(note),
    takePicture: () => pictures(1, 'camera').catch(note),
    async chooseFilm() {
      try {
        const { tempFilePath } = await chooseVideo({ sourceType: ['album'], maxDuration: LONGEST_FILM })
        await send('LIVE_PHOTO', [tempFilePath])
      } catch (failure) {
        note(failure)
      }
    },
  }
}
