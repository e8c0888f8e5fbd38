import { nextTick } from 'vue'
import { onAppShow } from './app-life'
import { isOnPhone } from './files'
import { isHeic } from './heic'
import { compress } from './media'
import { isConnected, onNetworkChange } from './network'
import './broken-pictures.css'

/**
 * No page shows the browser's sign for a broken picture. In its place stands a drawing once it is known that nobody has
 * the picture; one that is only late leaves its place empty and is asked for again. `data-missing` tells which, and
 * broken-pictures.css draws it. A component with a stand-in of its own hears of the error only when it is final: else
 * it would hide what is about to come. `data-explained` is for one that says so where a picture is late.
 */

/** Milliseconds between two tries to get what is late. */
const PAUSE = 10_000

const addressOf = (picture: HTMLImageElement) => picture.getAttribute('src') ?? ''

/** "gone", "late", or the address of the same picture in a form that can be shown. */
async function findOut(address: string): Promise<string> {
  const isHere = isOnPhone(address)
  if (!isHere && !isConnected()) return 'late'
  // Not everybody lets the app look at what they have.
  const isOthers = new URL(address, location.href).origin !== location.origin
  const reply = await fetch(address).catch(() => undefined)
  if (!reply) return isHere || isOthers ? 'gone' : 'late'
  if (reply.status >= 500) return 'late'
  if (!reply.ok) return 'gone'
  const file = await reply.blob()
  const usual = (await isHeic(file)) ? await compress(file) : file
  const canBeShown = await createImageBitmap(usual).then(
    (picture) => (picture.close(), true),
    () => false,
  )
  if (!canBeShown) return 'gone'
  return usual === file ? 'late' : URL.createObjectURL(usual)
}

/** The same picture often stands in several places. */
const findings = new Map<string, Promise<string>>()
function findOutOnce(address: string): Promise<string> {
  // The network may go in the middle of it.
  const finding = findings.get(address) ?? findOut(address).catch(() => 'late')
  findings.set(address, finding)
  // What has been converted stays so; everything else may change.
  void finding.then((found) => found.startsWith('blob:') || findings.delete(address))
  return finding
}

const final = new WeakSet<Event>()
/** Answers whether the picture's own component leaves it as it is. */
async function tellComponent(picture: HTMLImageElement): Promise<boolean> {
  const address = addressOf(picture)
  const event = new Event('error')
  final.add(event)
  picture.dispatchEvent(event)
  await nextTick()
  return addressOf(picture) === address
}

async function standIn(picture: HTMLImageElement): Promise<void> {
  const address = addressOf(picture)
  if (!address) return
  picture.dataset.missing ??= 'late'
  const finding = await findOutOnce(address)
  if (addressOf(picture) !== address) return
  if (finding !== 'gone' && finding !== 'late') return void (picture.src = finding)
  const isAwaited = finding === 'late' && !('explained' in picture.dataset)
  if (isAwaited || (await tellComponent(picture))) picture.dataset.missing = finding
}

function tryAgain(which: string): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>(which)) picture.src = addressOf(picture)
}
const tryAll = () => tryAgain('img[data-missing]')

const pictureOf = ({ target }: Event) => (target instanceof HTMLImageElement ? target : undefined)

function follow(event: Event) {
  const picture = pictureOf(event)
  if (!picture || final.has(event)) return
  event.stopPropagation()
  void standIn(picture)
}
document.addEventListener('error', follow, true)
document.addEventListener(
  'load',
  (event) => {
    const picture = pictureOf(event)
    if (picture) delete picture.dataset.missing
  },
  true,
)
// Those that came too early to be heard.
for (const picture of document.images) if (picture.complete && !picture.naturalWidth) picture.src = addressOf(picture)

onNetworkChange(({ isConnected }) => isConnected && tryAll())
onAppShow(tryAll)
setInterval(tryAgain, PAUSE, 'img[data-missing=late]')
