import './assistant.css'
import { assistants } from '../settings'
import { followDraft } from './draft'
import { drawEmoji } from './emoji'

/** The outside service's own chat, as far as these pages use it. */
interface ChatClient {
  showChatBot(): void
}
type ChatClientClass = new (options: object) => ChatClient

interface Assistant {
  title: string
  botId: string
  /** Pictures can be sent. */
  uploadable?: boolean
  config?: object
  /** Once the chat is there. */
  started?: () => void
}

const CLOSE_CONTROL = '.efa8c49d8ce1a57573bf.e4f8c2c1d9d493c0cfdb'

/** A value of the page's address, wherever it stands there; undefined when it is missing or empty. */
function getQueryParam(name: string): string | undefined {
  const [, value] = location.href.match(new RegExp(`[?&]${name}=([^&#]*)`)) ?? []
  return value ? decodeURIComponent(value) : undefined
}

function showError(): void {
  const tip = document.getElementById('error')!
  drawEmoji(tip)
  tip.hidden = false
}

/** A sandboxed page has no storage, and the chat's script asks for one. This one lasts as long as the page. */
function offerStorage(): void {
  for (const name of ['localStorage', 'sessionStorage'] as const) {
    try {
      void window[name].length
    } catch {
      const values = new Map<string, string>()
      const store: Storage = {
        get length() {
          return values.size
        },
        key: (place) => [...values.keys()][place] ?? null,
        getItem: (key) => values.get(key) ?? null,
        setItem: (key, value) => void values.set(key, String(value)),
        removeItem: (key) => void values.delete(key),
        clear: () => values.clear(),
      }
      Object.defineProperty(window, name, { value: store })
    }
  }
}

const loadScript = (address: string) =>
  new Promise((resolve, reject) => {
    const script = document.createElement('script')
    script.src = address
    script.onload = resolve
    script.onerror = reject
    document.head.append(script)
  })

/** By night the app turns the colours of the whole page round. */
addEventListener('message', ({ source, data }) => {
  if (source === window.parent) document.documentElement.classList.toggle('night', !!Object(data).isDark)
})

/** Asks whoever shows this page to close it. */
function handleBack(): void {
  const message = { action: 'navigateBack' }
  const { nativeFrame } = window as { nativeFrame?: { postMessage(message: object): void } }
  let isTold = false
  const tell = (post: () => void) => {
    try {
      post()
      isTold = true
    } catch {
      // Nobody is there to hear it.
    }
  }
  if (nativeFrame) tell(() => nativeFrame.postMessage({ data: message }))
  if (window.parent !== window) tell(() => window.parent.postMessage({ data: [message] }, '*'))
  if (!isTold && history.length > 1) history.back()
}

/** Fills the page with the chat. */
export async function startChat({ title, botId, uploadable = false, config, started }: Assistant): Promise<void> {
  try {
    const token = getQueryParam('token')
    if (!token) return showError()
    const userId = getQueryParam('userId') ?? ''
    offerStorage()
    followDraft()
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
    started?.()
    document.addEventListener(
      'click',
      ({ target }) => void ((target as Element).closest(CLOSE_CONTROL) && handleBack()),
      true,
    )
  } catch (failure) {
    console.error(title, failure)
    showError()
  }
}
