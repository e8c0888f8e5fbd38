import { showActionSheet, showToast } from '../../shell/overlays'
import { copyText } from '../../shell/system'
import { SAMPLE_VIDEO_URL } from './samples'

export async function copyVideoUrl(): Promise<void> {
  try {
    await copyText(SAMPLE_VIDEO_URL)
    showToast({ title: '链接已复制', icon: 'success' })
  } catch {
    showToast({ title: '复制失败' })
  }
}

export async function shareVideo(): Promise<void> {
  const choice = await showActionSheet([
    { text: '复制链接', icon: 'ri:link' },
    { text: '保存到相册', icon: 'ri:download-2-line' },
  ])
  if (choice === 0) await copyVideoUrl()
  else if (choice === 1) showToast({ title: '保存功能开发中' })
}
