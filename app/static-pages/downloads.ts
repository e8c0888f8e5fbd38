import { drawEmoji } from './emoji'

/** A line that comes and goes. */
function showToast(text: string) {
  const toast = document.createElement('p')
  toast.className = 'toast'
  toast.setAttribute('role', 'status')
  toast.textContent = text
  drawEmoji(toast)
  document.body.append(toast)
  setTimeout(() => toast.remove(), 2000)
}

/** False where the browser lets no new window open. The other page learns nothing of this one. */
function openPicture(url: string): boolean {
  const opened = window.open(url, '_blank')
  if (opened) opened.opener = null
  return !!opened
}

/** Saves a picture under a name of its own, which a link to another site could not give it. */
async function saveFile(url: string, fileName: string) {
  const reply = await fetch(url, { mode: 'cors', cache: 'no-cache' })
  if (!reply.ok) throw new Error(String(reply.status))
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await reply.blob())
  link.download = fileName
  link.hidden = true
  document.body.append(link)
  link.click()
  setTimeout(() => {
    link.remove()
    URL.revokeObjectURL(link.href)
  }, 100)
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

  const ways: [text: string, look: string, go?: () => void][] = [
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
  for (const [text, look, go] of ways) {
    const button = document.createElement('button')
    button.type = 'button'
    button.className = look
    button.textContent = text
    button.onclick = () => {
      layer.remove()
      go?.()
    }
    card.append(button)
  }
  drawEmoji(heading)
  for (const button of card.querySelectorAll('button')) drawEmoji(button)
  layer.onclick = ({ target }) => void (target === layer && layer.remove())
  layer.append(card)
  document.body.append(layer)
}

const isPhone = () => /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i.test(navigator.userAgent)

/** A phone's browser has its own ways to a picture album, a computer saves a file. */
export function downloadToMobile(url: string, fileName: string, title: string) {
  if (isPhone()) showMobileDownloadMenu(url, fileName, title)
  else void downloadImage(url, fileName)
}
