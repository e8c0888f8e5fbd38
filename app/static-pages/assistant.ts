import './assistant.css'
import { assistants } from '../settings'
import { syncDraftWithApp } from './draft'
import { replaceEmojiWithImages } from './emoji'

/** The chat of the external AI service. Only the part that these pages use. */
interface ChatClient {
  showChatBot(): void
}
type ChatClientClass = new (options: object) => ChatClient

interface ChatSettings {
  title: string
  botId: string
  /** Whether users can send pictures. */
  uploadable?: boolean
  config?: object
  /** Runs when the chat has been shown. */
  onStart?: () => void
}

const CLOSE_CONTROL = '.efa8c49d8ce1a57573bf.e4f8c2c1d9d493c0cfdb'

/** Returns a parameter from the page's URL, also from its hash. Returns undefined if it is missing or empty. */
function getQueryParam(name: string): string | undefined {
  const [, value] = location.href.match(new RegExp(`[?&]${name}=([^&#]*)`)) ?? []
  return value ? decodeURIComponent(value) : undefined
}

function showError(): void {
  const tip = document.getElementById('error')!
  replaceEmojiWithImages(tip)
  tip.hidden = false
}

/**
 * Defines `localStorage` and `sessionStorage` if the browser blocks them, as it does for this page in a sandboxed
 * frame. The chat script needs them. Their content is lost when the page closes.
 */
function provideStorage(): void {
  for (const name of ['localStorage', 'sessionStorage'] as const) {
    try {
      void window[name].length
    } catch {
      const values = new Map<string, string>()
      const store: Storage = {
        get length() {
          return values.size
        },
        key: (index) => [...values.keys()][index] ?? null,
        getItem: (key) => values.get(key) ?? null,
        setItem: (key, value) => void values.set(key, String(value)),
        removeItem: (key) => void values.delete(key),
        clear: () => values.clear(),
      }
      Object.defineProperty(window, name, { value: store })
    }
  }
}

const loadScript = (url: string) =>
  new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = url
    script.onload = resolve
    script.onerror = reject
    document.head.append(script)
  })

/**
 * Handles the message in which the app reports whether it is in dark mode. In dark mode the app inverts the colours of
 * this page, and the class `night` restores the colours of pictures.
 */
function applyDarkMode({ source, data }: MessageEvent) {
  if (source === window.parent) document.documentElement.classList.toggle('night', !!Object(data).isDark)
}
addEventListener('message', applyDarkMode)

/** Asks the app around this page to close it. Without an app, goes back in the browser's history. */
function handleBack(): void {
  const message = { action: 'navigateBack' }
  const { nativeFrame } = window as { nativeFrame?: { postMessage(message: object): void } }
  let isSent = false
  const tryToSend = (send: () => void) => {
    try {
      send()
      isSent = true
    } catch {
      // Ignores the error, because the message may reach the app in another way.
    }
  }
  if (nativeFrame) tryToSend(() => nativeFrame.postMessage({ data: message }))
  if (window.parent !== window) tryToSend(() => window.parent.postMessage({ data: [message] }, '*'))
  if (!isSent && history.length > 1) history.back()
}

/** Shows a chat that fills the page, or an error message if it can't be loaded. */
export async function startChat({ title, botId, uploadable = false, config, onStart }: ChatSettings): Promise<void> {
  try {
    const token = getQueryParam('token')
    if (!token) return showError()
    const userId = getQueryParam('userId') ?? ''
    provideStorage()
    syncDraftWithApp()
    await loadScript(assistants.chatClient)
    const { WebChatClient } = window as unknown as { WebChatClient: ChatClientClass }
    const client = new WebChatClient({
      config: {
        bot_id: getQueryParam('botId') ?? botId,
        ...config,
        botInfo: { parameters: { user_id: userId } },
      },
      componentProps: { title },
      auth: { type: 'token', token, onRefreshToken: () => token },
      userInfo: {
        id: userId,
        url: getQueryParam('avatar') ?? assistants.userIcon,
        nickname: getQueryParam('nickname') ?? '用户',
      },
      ui: {
        base: { lang: 'zh-CN', zIndex: 1, layout: 'pc' },
        asstBtn: { isNeed: false },
        header: { isNeed: false, isShow: false },
        footer: { isShow: false },
        chatBot: {
          el: document.getElementById('chat'),
          width: '100%',
          height: '100%',
          uploadable,
          isNeedAudio: false,
          isNeedQuote: true,
          isNeedFunctionCallMessage: false,
        },
      },
    })
    client.showChatBot()
    onStart?.()
    document.addEventListener(
      'click',
      ({ target }) => void ((target as Element).closest(CLOSE_CONTROL) && handleBack()),
      true,
    )
  } catch (error) {
    console.error(title, error)
    showError()
  }
}
