import { nextTick } from 'vue'
import { onAppShow } from './app-life'
import { isLocalFile } from './files'
import { isHeic } from './heic'
import { compressPicture } from './media'
import { isConnected, onNetworkChange } from './network'
import './broken-pictures.css'

/**
 * Replaces the browser's icon for broken pictures in the whole app. If a picture does not exist, a placeholder is
 * shown. If it cannot be loaded at the moment, its area stays empty and it is requested again. The attribute
 * `data-missing` is "gone" or "late", and broken-pictures.css shows the placeholder.
 *
 * A component gets the `error` event only when the picture does not exist, because it would otherwise hide a picture
 * that can still arrive. Pictures with `data-explained` get the event in both cases, so that the component can show a
 * message.
 */

/** Milliseconds between two requests for a picture that could not be loaded. */
const RETRY_MS = 10_000

const getAddress = (picture: HTMLImageElement) => picture.getAttribute('src') ?? ''

/** Address of a copy of a picture in a format that the browser can show. */
type ConvertedPicture = `blob:${string}`

/**
 * Finds out why a picture cannot be shown. Returns "gone" if it does not exist, "late" if it can be loaded later, or
 * else the address of a converted copy.
 */
async function checkBrokenPicture(address: string): Promise<'gone' | 'late' | ConvertedPicture> {
  const isLocal = isLocalFile(address)
  if (!isLocal && !isConnected()) return 'late'
  // Other servers may not allow the app to read their files.
  const isForeign = new URL(address, location.href).origin !== location.origin
  const reply = await fetch(address).catch(() => undefined)
  if (!reply) return isLocal || isForeign ? 'gone' : 'late'
  if (reply.status >= 500) return 'late'
  if (!reply.ok) return 'gone'
  const file = await reply.blob()
  const converted = (await isHeic(file)) ? await compressPicture(file) : file
  const canBeShown = await createImageBitmap(converted).then(
    (picture) => (picture.close(), true),
    () => false,
  )
  if (!canBeShown) return 'gone'
  return converted === file ? 'late' : (URL.createObjectURL(converted) as ConvertedPicture)
}

/** Running checks by address, because the same picture may be on the page several times. */
const runningChecks = new Map<string, ReturnType<typeof checkBrokenPicture>>()
function checkBrokenPictureOnce(address: string): Promise<'gone' | 'late' | ConvertedPicture> {
  // An error means that the network was lost during the check.
  const check = runningChecks.get(address) ?? checkBrokenPicture(address).catch(() => 'late' as const)
  runningChecks.set(address, check)
  // Keeps the result for converted pictures only. Others are checked again next time.
  void check.then((result) => result.startsWith('blob:') || runningChecks.delete(address))
  return check
}

/** `error` events that this module passes on to components. */
const forwardedErrors = new WeakSet<Event>()
/** Sends the `error` event to the picture's component. Returns false if the component then shows another picture. */
async function forwardErrorToComponent(picture: HTMLImageElement): Promise<boolean> {
  const address = getAddress(picture)
  const event = new Event('error')
  forwardedErrors.add(event)
  picture.dispatchEvent(event)
  await nextTick()
  return getAddress(picture) === address
}

/** Shows a converted copy of a broken picture, or sets its `data-missing`. */
async function handleBrokenPicture(picture: HTMLImageElement): Promise<void> {
  const address = getAddress(picture)
  if (!address) return
  picture.dataset.missing ??= 'late'
  const result = await checkBrokenPictureOnce(address)
  if (getAddress(picture) !== address) return
  if (result !== 'gone' && result !== 'late') return void (picture.src = result)
  const isAwaited = result === 'late' && !('explained' in picture.dataset)
  if (isAwaited || (await forwardErrorToComponent(picture))) picture.dataset.missing = result
}

function reloadPictures(selector: string): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>(selector)) picture.src = getAddress(picture)
}
const reloadMissingPictures = () => reloadPictures('img[data-missing]')

const findPicture = ({ target }: Event) => (target instanceof HTMLImageElement ? target : undefined)

/** Handles the `error` event of a picture before its component gets the event. */
function interceptPictureError(event: Event) {
  const picture = findPicture(event)
  if (!picture || forwardedErrors.has(event)) return
  event.stopPropagation()
  void handleBrokenPicture(picture)
}
document.addEventListener('error', interceptPictureError, true)
document.addEventListener(
  'load',
  (event) => {
    const picture = findPicture(event)
    if (picture) delete picture.dataset.missing
  },
  true,
)
// Loads pictures again that failed before this module was loaded.
for (const picture of document.images) if (picture.complete && !picture.naturalWidth) picture.src = getAddress(picture)

onNetworkChange(({ isConnected }) => isConnected && reloadMissingPictures())
onAppShow(reloadMissingPictures)
setInterval(reloadPictures, RETRY_MS, 'img[data-missing=late]')
