import { showActionSheet, showToast } from '../../shell/overlays'
import { copyText } from '../../shell/system'
import { sampleClip } from './samples'

export async function copyVideoUrl(): Promise<void> {
  try {
    await copyText(sampleClip)
    showToast({ title: '链接已复制', icon: 'success' })
  } catch {
    showToast({ title: '复制失败' })
  }
}

export async function shareVideo(): Promise<void> {
  const choice = await showActionSheet(['复制链接', '保存到相册'])
  if (choice === 0) await copyVideoUrl()
  else if (choice === 1) showToast({ title: '保存功能开发中' })
}
