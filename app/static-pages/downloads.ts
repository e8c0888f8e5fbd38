import { replaceEmojiWithImages } from './emoji'

/** Shows a short text for two seconds. */
function showToast(text: string) {
  const toast = document.createElement('p')
  toast.className = 'toast'
  toast.setAttribute('role', 'status')
  toast.textContent = text
  replaceEmojiWithImages(toast)
  document.body.append(toast)
  setTimeout(() => toast.remove(), 2000)
}

/**
 * Opens a picture in a new window. Returns false if the browser blocks new windows. The new window can't access this
 * page.
 */
function openPicture(url: string): boolean {
  const newWindow = window.open(url, '_blank')
  if (newWindow) newWindow.opener = null
  return !!newWindow
}

/**
 * Downloads a picture and saves it under a file name. It is loaded first, because a link to another site can't set the
 * name of the file.
 */
async function saveFile(url: string, fileName: string) {
  const reply = await fetch(url, { mode: 'cors', cache: 'no-cache' })
  if (!reply.ok) throw new Error(String(reply.status))
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await reply.blob())
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  function removeLinkAndPicture() {
    link.remove()
    URL.revokeObjectURL(link.href)
  }
  setTimeout(removeLinkAndPicture, 100)
}

async function downloadImage(url: string, fileName: string) {
  try {
    await saveFile(url, fileName)
  } catch {
    showToast('💡 已在新窗口打开，请右键"图片另存为"保存')
    if (!openPicture(url)) showToast('❌ 弹窗被阻止，请允许弹窗后重试')
    return
  }
  showToast('✅ 下载已开始')
  showToast('✅ 下载成功！')
}

async function saveImageToAlbum(url: string, fileName: string) {
  showToast('⏳ 正在下载...')
  try {
    await saveFile(url, fileName)
    showToast('✅ 已开始下载，请在通知栏查看')
  } catch {
    showToast('💡 即将打开图片，请长按图片保存到相册')
    setTimeout(() => openPicture(url), 500)
  }
}

function showMobileDownloadMenu(url: string, fileName: string, title: string) {
  const layer = document.createElement('div')
  layer.className = 'menu-layer'
  const card = document.createElement('section')
  card.className = 'card'
  card.setAttribute('role', 'dialog')
  const heading = document.createElement('h2')
  heading.textContent = '💾 保存表情包'
  const name = document.createElement('p')
  name.textContent = title
  card.append(heading, name)

  const choices: [text: string, className: string, action?: () => void][] = [
    ['📱 保存到相册', 'button', () => void saveImageToAlbum(url, fileName)],
    [
      '🌐 在浏览器中打开',
      'button tinted',
      () => {
        openPicture(url)
        showToast('💡 长按图片即可保存到相册')
      },
    ],
    ['取消', 'button quiet'],
  ]
  for (const [text, className, action] of choices) {
    const button = document.createElement('button')
    button.type = 'button'
    button.className = className
    button.textContent = text
    button.onclick = () => {
      layer.remove()
      action?.()
    }
    card.append(button)
  }
  replaceEmojiWithImages(heading)
  for (const button of card.querySelectorAll('button')) replaceEmojiWithImages(button)
  layer.onclick = ({ target }) => void (target === layer && layer.remove())
  layer.append(card)
  document.body.append(layer)
}

const isPhone = () => /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i.test(navigator.userAgent)

/**
 * Lets the user save a picture. On a phone it shows a menu, because browsers there save pictures in different ways. On
 * a computer it downloads the file at once.
 */
export function downloadToMobile(url: string, fileName: string, title: string) {
  if (isPhone()) showMobileDownloadMenu(url, fileName, title)
  else void downloadImage(url, fileName)
}
