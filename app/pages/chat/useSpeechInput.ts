import { onScopeDispose, ref } from 'vue'
import { recogniseSpeech } from '../../data/chat/message'
import { isConnected } from '../../shell/network'
import { removeLocalFile } from '../../shell/files'
import { log } from '../../shell/log'
import { showToast, useAskUser } from '../../shell/overlays'
import { onHide } from '../../shell/page'
import { startRecording, type Recording } from '../../shell/recorder'
import { openAppSettings } from '../../shell/permissions'
import { getErrorMessage } from '../../services/reply'

const MAX_SECONDS = 60

/**
 * Lets the user speak instead of typing. Records until `finish` is called, converts the speech into text and passes it
 * to `addText`.
 */
export function useSpeechInput(addText: (text: string) => void) {
  const askUser = useAskUser()
  const isRecording = ref(false)
  const recordingTime = ref(0)
  let recorderManager: Recording | undefined
  let recordingTimer: ReturnType<typeof setInterval> | undefined
  /**
   * Increases with each start and end of a recording. If the user cancels before the microphone is ready, the number
   * has changed and the recording is stopped at once.
   */
  let latestAttempt = 0

  /** Returns the running recording, if any, and hides its display. The caller must finish or cancel the recording. */
  function takeCurrentRecording(): Recording | undefined {
    latestAttempt++
    clearInterval(recordingTimer)
    isRecording.value = false
    const recording = recorderManager
    recorderManager = undefined
    return recording
  }
  const cancelSpeechInput = () => takeCurrentRecording()?.cancel()

  async function startSpeechInput(): Promise<void> {
    if (isRecording.value) return
    const thisAttempt = ++latestAttempt
    try {
      const recording = await startRecording()
      if (thisAttempt !== latestAttempt) return recording.cancel()
      recorderManager = recording
    } catch (error) {
      if (thisAttempt === latestAttempt) await showRecordingError(String(getErrorMessage(error, '')))
      return
    }
    isRecording.value = true
    recordingTime.value = 0
    recordingTimer = setInterval(() => ++recordingTime.value >= MAX_SECONDS && void finishSpeechInput(), 1000)
  }

  async function showRecordingError(reason: string): Promise<void> {
    log('warn', 'pages/chat', '录音失败:', reason)
    if (reason.includes('https')) {
      return showToast({ title: '当前网页不是安全连接（https），无法使用麦克风', duration: 3000 })
    }
    if (!reason.includes('auth')) return showToast({ title: '录音失败', duration: 2000 })
    const question = { title: '需要录音权限', content: '请在设置中开启录音权限', confirmText: '去设置' }
    if (await askUser(question)) void openAppSettings()
  }

  async function finishSpeechInput(): Promise<void> {
    const recording = takeCurrentRecording()
    if (!recording) return
    showToast({ title: '正在识别语音...', duration: 3000 })
    let path = ''
    try {
      path = await recording.saveAsMp3()
      const text = await recogniseSpeech(path)
      if (text) addText(text)
      showToast(text ? { title: '识别成功', duration: 1500 } : { title: '未识别到文字', duration: 2000 })
    } catch (error) {
      log('warn', 'pages/chat', '语音识别失败:', error)
      const title = isConnected() ? getErrorMessage(error, '语音识别失败，请重试') : '语音识别失败，请重试'
      showToast({ title, duration: 2000 })
    } finally {
      removeLocalFile(path)
    }
  }

  // Never record while the page is hidden.
  onHide(cancelSpeechInput)
  onScopeDispose(cancelSpeechInput)

  return { isRecording, recordingTime, start: startSpeechInput, finish: finishSpeechInput, cancel: cancelSpeechInput }
}
