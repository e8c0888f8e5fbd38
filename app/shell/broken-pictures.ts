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
 * `data-missing` is "gone" or "retry", and broken-pictures.css shows the placeholder.
 *
 * A component gets the `error` event only when the picture does not exist, because it would otherwise hide a picture
 * that can still arrive. Pictures with `data-explained` get the event in both cases, so that the component can show a
 * message.
 */

/** Milliseconds between two requests for a picture that could not be loaded. */
const RETRY_MS = 10_000

const getPictureUrl = (picture: HTMLImageElement) => picture.getAttribute('src') ?? ''

/** Address of a copy of a picture in a format that the browser can show. */
type ConvertedPicture = `blob:${string}`

/**
 * Converts a picture that the browser cannot show, and returns the address of the copy. Returns "gone" if the picture
 * does not exist, or "retry" if it must be requested again later.
 */
async function convertBrokenPicture(url: string): Promise<'gone' | 'retry' | ConvertedPicture> {
  const isLocal = isLocalFile(url)
  if (!isLocal && !isConnected()) return 'retry'
  // Other servers may not allow the app to read their files.
  const isForeign = new URL(url, location.href).origin !== location.origin
  const reply = await fetch(url).catch(() => undefined)
  if (!reply) return isLocal || isForeign ? 'gone' : 'retry'
  if (reply.status >= 500) return 'retry'
  if (!reply.ok) return 'gone'
  const file = await reply.blob()
  const converted = (await isHeic(file)) ? await compressPicture(file) : file
  const canBeShown = await createImageBitmap(converted).then(
    (picture) => (picture.close(), true),
    () => false,
  )
  if (!canBeShown) return 'gone'
  return converted === file ? 'retry' : (URL.createObjectURL(converted) as ConvertedPicture)
}

/** Running and successful conversions by address, because the same picture may be on the page several times. */
const conversions = new Map<string, ReturnType<typeof convertBrokenPicture>>()
/** Like `convertBrokenPicture()`, but converts a picture only once if it is on the page several times. */
function convertBrokenPictureOnce(url: string): Promise<'gone' | 'retry' | ConvertedPicture> {
  // An error means that the network was lost during the conversion.
  const conversion = conversions.get(url) ?? convertBrokenPicture(url).catch(() => 'retry' as const)
  conversions.set(url, conversion)
  // Forgets a conversion that has returned "gone" or "retry", so that the picture is requested again next time.
  void conversion.then((result) => result.startsWith('blob:') || conversions.delete(url))
  return conversion
}

/** `error` events that this module passes on to components. */
const forwardedErrors = new WeakSet<Event>()
/** Sends the `error` event to the picture's component, which may then show another picture. */
async function forwardErrorToComponent(picture: HTMLImageElement): Promise<void> {
  const event = new Event('error')
  forwardedErrors.add(event)
  picture.dispatchEvent(event)
  await nextTick()
}

/** Shows a converted copy of a broken picture, or sets its `data-missing`. */
async function handleBrokenPicture(picture: HTMLImageElement): Promise<void> {
  const url = getPictureUrl(picture)
  if (!url) return
  picture.dataset.missing ??= 'retry'
  const result = await convertBrokenPictureOnce(url)
  if (getPictureUrl(picture) !== url) return
  if (result !== 'gone' && result !== 'retry') return void (picture.src = result)
  const isAwaited = result === 'retry' && !('explained' in picture.dataset)
  if (!isAwaited) await forwardErrorToComponent(picture)
  if (getPictureUrl(picture) === url) picture.dataset.missing = result
}

function reloadPictures(selector: string): void {
  for (const picture of document.querySelectorAll<HTMLImageElement>(selector)) picture.src = getPictureUrl(picture)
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

function removePlaceholder(loadEvent: Event) {
  const picture = findPicture(loadEvent)
  if (picture) delete picture.dataset.missing
}
document.addEventListener('load', removePlaceholder, true)

// Loads pictures again that failed before this module was loaded.
for (const picture of document.images)
  if (picture.complete && !picture.naturalWidth) picture.src = getPictureUrl(picture)

onNetworkChange(({ isConnected }) => isConnected && reloadMissingPictures())
onAppShow(reloadMissingPictures)
setInterval(reloadPictures, RETRY_MS, 'img[data-missing=retry]')
