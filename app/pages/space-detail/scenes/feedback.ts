import { messageOf } from '../../../services/reply'
import { showToast } from '../../../shell/overlays'

/** How scenes speak to the user. */
export const warn = (title: string) => showToast({ title, type: 'warning', simple: true })
export const note = (title: string) => showToast({ title, type: 'success', simple: true })
export const tell = (title: string) => showToast({ title, type: 'success', centered: true })
export const fail = (failure: unknown, title = '操作失败') =>
  showToast({ title: messageOf(failure, title), type: 'error', simple: true })
