import { assistants } from '../settings'
import { startChat } from './assistant'

const isImageFile = (file: File) => file.type.startsWith('image/')

function showImageOnlyTip(): void {
  try {
    alert('仅支持上传图片')
  } catch {
    // The choice is undone all the same.
  }
}

/** Nothing but pictures gets into the chat, whichever way it offers. The page hears of each choice before the chat does. */
function installImageOnlyUploadGuard(): void {
  const markInputs = () => {
    for (const input of document.querySelectorAll<HTMLInputElement>('input[type=file]')) input.accept = 'image/*'
  }
  markInputs()
  new MutationObserver(markInputs).observe(document.body, { childList: true, subtree: true })

  const refuse = (event: Event, files: FileList | null | undefined) => {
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
      if (refuse(event, input.files)) input.value = ''
    },
    true,
  )
  document.addEventListener('drop', (event) => refuse(event, event.dataTransfer?.files), true)
}

void startChat({
  title: '宠物识别',
  botId: assistants.recognition.botId,
  uploadable: true,
  config: { isIframe: true },
  started: installImageOnlyUploadGuard,
})
