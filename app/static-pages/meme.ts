/*
 * Takes one photo from a file dialog or a drop, sends it with a fixed prompt to the backend, and
 * shows the stickers found in the reply as cards. `handleFile` puts an accepted file into `photo`,
 * which `generateStickers` later reads. During a request the visible `loading` element also serves
 * as the busy flag, while a timer estimates the progress. Request and parsing failures are thrown
 * as errors with a readable text, and `generateStickers` catches them and shows them in the error
 * box.
 */
import '../styles/tokens.css'
import '../styles/base.css'
import '../styles/parts.css'
import './web-page.css'
import './meme.css'
import { PET_SPACE } from '../services/endpoints/spaces'
import { fillPath } from '../services/fill-path'
import { pictureAgents, serviceHost } from '../settings'
import { replaceEmojiWithImages } from './emoji'
import { downloadToMobile } from './downloads'
import { parseStickerData, type Sticker } from './sticker-text'

/**
 * A page on which people without the app can create stickers of their pet. It needs no sign-in, and it also works on
 * another server than that of the backend.
 */

const PROMPT = `请帮我生成9个独立的趣味表情包。

要求：
1. AI根据宠物图片自动生成9个不同的生活场景
2. 场景要丰富多样，有创意
3. 每个表情包都要有独立的下载链接
4. 使用多线程并发生成，提高速度
5. 每个表情包都要配上幽默有趣的文字`

/**
 * The cast hides the null that a missing id gives, so the page's markup must contain each id used
 * here.
 */
const getElement = <Kind extends HTMLElement = HTMLElement>(id: string) => document.getElementById(id) as Kind
const uploadArea = getElement('uploadArea')
const fileInput = getElement<HTMLInputElement>('file')
const preview = getElement<HTMLImageElement>('preview')
const generate = getElement<HTMLButtonElement>('generate')
const loading = getElement('loading')
const results = getElement('results')
const errorBox = getElement('error')

function showError(text: string) {
  errorBox.textContent = text
  errorBox.hidden = false
}
const hideError = () => void (errorBox.hidden = true)

// ---- The photo ----------------------------------------------------------------------------------------------------

const MAX_MB = 10
/**
 * Stays undefined until a file passes the checks in `handleFile`. A rejected file leaves the
 * earlier photo in place.
 */
let photo: File | undefined

/** Shows the chosen photo, or an error message if the file can't be used. */
function handleFile(file: File | undefined) {
  // Closing the dialog without a choice, or dropping something other than a file, ends here
  // without an error.
  if (!file) return
  if (!file.type.startsWith('image/')) return showError('请上传图片文件！')
  // A file of exactly 10 MB (10,485,760 bytes) is still accepted.
  if (file.size > MAX_MB * 1024 * 1024) return showError(`图片大小不能超过 ${MAX_MB}MB！`)
  photo = file
  // An object URL keeps its file in memory until it is revoked, so the previous one is released
  // before `src` is overwritten.
  URL.revokeObjectURL(preview.src)
  preview.src = URL.createObjectURL(file)
  preview.hidden = getElement('again').hidden = false
  uploadArea.hidden = true
  generate.disabled = false
  hideError()
}

const chooseFile = () => fileInput.click()
uploadArea.addEventListener('click', chooseFile)
getElement('again').addEventListener('click', chooseFile)
fileInput.addEventListener('change', () => {
  handleFile(fileInput.files?.[0])
  // Without this, the browser would fire no event if the user chose the same file again.
  fileInput.value = ''
})
for (const type of ['dragenter', 'dragover', 'dragleave', 'drop'] as const) {
  uploadArea.addEventListener(type, (event) => {
    // Without this on `dragover` the browser would fire no `drop`, and on `drop` it could open the
    // file in place of the page.
    event.preventDefault()
    // `dragenter` and `dragover` end with "er" and turn the highlight on; `dragleave` and `drop`
    // turn it off.
    uploadArea.classList.toggle('over', type.endsWith('er'))
    if (type === 'drop') handleFile(event.dataTransfer?.files[0])
  })
}
// A persisted page may be shown again from the browser's back/forward cache, so its preview must
// keep a working URL.
addEventListener('pagehide', ({ persisted }) => void (persisted || URL.revokeObjectURL(preview.src)))

// ---- The progress bar -------------------------------------------------------------------------------------------------

const EXPECTED_SECONDS = 180
let barTimer: ReturnType<typeof setInterval> | undefined

/** Starts the progress bar. It follows the clock, because browsers slow down timers in hidden tabs. */
function startProgressBar() {
  clearInterval(barTimer)
  getElement('bar').style.width = '0%'
  const start = Date.now()
  function updateProgressBar() {
    // After 45 seconds the fraction is 0.25, which gives 25% and 135 seconds left, shown as 2
    // minutes 15 seconds.
    const fraction = (Date.now() - start) / 1000 / EXPECTED_SECONDS
    // The estimate has run out but the reply may still be pending, so the bar keeps its last width
    // and only the texts change.
    if (fraction >= 1) {
      clearInterval(barTimer)
      getElement('percent').textContent = '即将完成...'
      getElement('timeLeft').textContent = '处理中...'
      return
    }
    const percent = Math.floor(fraction * 100)
    const left = Math.ceil((1 - fraction) * EXPECTED_SECONDS)
    getElement('bar').style.width = `${percent}%`
    getElement('percent').textContent = `加载中 ${percent}%`
    getElement('timeLeft').textContent = `预计剩余 ${Math.floor(left / 60)}分${left % 60}秒`
  }
  barTimer = setInterval(updateProgressBar, 100)
}

function stopProgressBar() {
  // Must stop the timer first, or its next tick would overwrite the final state.
  clearInterval(barTimer)
  getElement('bar').style.width = '100%'
  getElement('percent').textContent = '完成！'
}

// ---- The stickers ---------------------------------------------------------------------------------------------------

const ERROR_MESSAGES: Record<number, string> = {
  404: '接口不存在，请检查后端服务是否启动或接口路径是否正确',
  500: '服务器内部错误，请稍后重试',
}

async function requestStickers(file: File): Promise<Sticker[]> {
  const form = new FormData()
  form.append('file', file)
  const path = fillPath(PET_SPACE.MEME_TEXT, { text: PROMPT, ...pictureAgents.stickers })
  // Sets no content type, because the browser adds the one for form data with its boundary. The
  // `catch` covers only requests that got no reply; HTTP errors are handled below.
  const reply = await fetch(`${serviceHost}/api${path}`, { method: 'POST', body: form }).catch((error: Error) => {
    throw new Error(`网络连接失败\n\n\n${error.message}`)
  })
  if (!reply.ok) {
    const reason = ERROR_MESSAGES[reply.status] ?? `API 请求失败 (${reply.status})`
    throw new Error(`${reason}\n\n${await reply.text()}`)
  }
  const { code, msg, data } = (await reply.json()) as { code?: number; msg?: string; data?: unknown }
  // A reply without a `code` also counts as failed.
  if (code !== 0) throw new Error(msg || '生成失败')
  // Data that isn't text becomes an empty list and so ends in the same error as text without
  // stickers.
  const stickers = typeof data === 'string' ? parseStickerData(data) : []
  if (!stickers.length) throw new Error('返回数据格式不正确，无法解析表情包')
  return stickers
}

const MISSING_PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200"><rect width="200" height="200" fill="#eee"/><text x="100" y="106" font-size="16" fill="#999" text-anchor="middle">图片加载失败</text></svg>',
)}`

function createElement<Name extends keyof HTMLElementTagNameMap>(name: Name, text: string, className = '') {
  const newElement = document.createElement(name)
  newElement.textContent = text
  newElement.className = className
  return newElement
}

/** Creates the card of a sticker. Its texts come from an AI, so they are never used as HTML. */
function createStickerCard({ title, text, url }: Sticker): HTMLLIElement {
  const card = document.createElement('li')
  const picture = new Image()
  picture.loading = 'lazy'
  picture.alt = title
  picture.src = url
  picture.onerror = () => {
    // Removed before `src` changes, so a failure of the replacement picture can't start an endless
    // loop.
    picture.onerror = null
    picture.className = 'missing'
    picture.src = MISSING_PICTURE
  }
  picture.onclick = () => void window.open(url, '_blank', 'noopener')
  const download = createElement('button', '📥', 'download')
  download.type = 'button'
  download.title = '下载到手机'
  download.onclick = () => void downloadToMobile(url, `${title}.jpg`, title)
  replaceEmojiWithImages(download)
  card.append(
    createElement('strong', title),
    createElement('p', text),
    picture,
    download,
    createElement('small', '长按保存', 'hold'),
  )
  return card
}

function displayStickers(stickers: Sticker[]) {
  // Replaces the cards of the previous run.
  getElement('grid').replaceChildren(...stickers.map(createStickerCard))
  results.hidden = false
  setTimeout(() => results.scrollIntoView({ behavior: 'smooth', block: 'start' }), 100)
}

async function generateStickers() {
  // Ignores further taps while stickers are being created.
  if (!loading.hidden) return
  if (!photo) return showError('请先上传图片！')
  // Set before the first `await`, so a second tap already finds the flag. The markup must start
  // with `loading` hidden, or no run could begin.
  loading.hidden = false
  results.hidden = true
  hideError()
  startProgressBar()
  try {
    // The request keeps the file passed here, so choosing another photo meanwhile affects only the
    // next run.
    displayStickers(await requestStickers(photo))
  } catch (error) {
    showError(`生成失败：${(error as Error).message}`)
  }
  // Reached after success and failure alike, which frees the button for another try.
  loading.hidden = true
  stopProgressBar()
}
generate.addEventListener('click', () => void generateStickers())

replaceEmojiWithImages(document.body)
if (location.protocol === 'file:') {
  console.warn(
    'This page was opened from a file. It works only if the backend allows requests from all websites, and if VITE_SERVICE_HOST was set for the build.',
  )
}
