import { assistants } from '../settings'
import { startChat } from './assistant'

const isImageFile = (file: File) => file.type.startsWith('image/')

function showImageOnlyTip(): void {
  try {
    alert('仅支持上传图片')
  } catch {
    // The browser may block `alert`. The file is rejected anyway.
  }
}

/**
 * Makes sure that users can add only pictures to the chat, with a file dialog or by dropping files. It handles the
 * events before the chat does.
 */
function installImageOnlyUploadGuard(): void {
  const limitInputsToImages = () => {
    for (const input of document.querySelectorAll<HTMLInputElement>('input[type=file]')) input.accept = 'image/*'
  }
  limitInputsToImages()
  new MutationObserver(limitInputsToImages).observe(document.body, { childList: true, subtree: true })

  /** Cancels an event with files that aren't pictures, and returns true if it did. */
  const rejectUnlessPictures = (event: Event, files: FileList | null | undefined) => {
    if ([...(files ?? [])].every(isImageFile)) return false
    event.preventDefault()
    event.stopImmediatePropagation()
    showImageOnlyTip()
    return true
  }
  document.addEventListener(
    'change',
    (event) => {
      const input = event.target as HTMLInputElement
      if (rejectUnlessPictures(event, input.files)) input.value = ''
    },
    true,
  )
  document.addEventListener('drop', (event) => rejectUnlessPictures(event, event.dataTransfer?.files), true)
}

void startChat({
  title: '宠物识别',
  botId: assistants.recognition.botId,
  uploadable: true,
  config: { isIframe: true },
  onStart: installImageOnlyUploadGuard,
})
