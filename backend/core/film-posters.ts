import { link, rename, rm } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { findChromium } from '../../scripts/chromium.mjs'

const FILM = /\.(mp4|mov|avi|wmv|flv|mkv)$/i
const LONGEST_SIDE = 720

/** Where the still picture of a film lies: beside it, by its path or by its address. */
export const posterOf = (film: string) => (FILM.test(film) ? film.replace(FILM, '.jpg') : `${film}_thumb.jpg`)

let latest = Promise.resolve()
/** Takes a film's first picture with the browser of this machine. Without one the app shows a picture of its own. */
export function makePoster(film: string): Promise<void> {
  // One browser at a time, however many films come.
  latest = latest.catch(() => {}).then(() => drawPoster(film))
  return latest
}

async function drawPoster(film: string): Promise<void> {
  const executablePath = findChromium()
  if (!executablePath) return
  const { chromium } = await import('playwright-core')
  const browser = await chromium.launch({ executablePath })
  const part = `${posterOf(film)}.part`
  // Under the ending of a phone's film the browser would save it instead of playing it.
  const playable = `${film}.part.mp4`
  try {
    await link(film, playable)
    const page = await browser.newPage()
    await page.goto(pathToFileURL(playable).href, { timeout: 10_000 })
    const isReady = () => document.querySelector('video')!.readyState >= 2
    await page.waitForFunction(isReady, undefined, { timeout: 10_000 })
    const size = await page.evaluate((longest) => {
      const video = document.querySelector('video')!
      video.controls = false
      video.pause()
      const scale = Math.min(1, longest / Math.max(video.videoWidth, video.videoHeight))
      return { width: Math.round(video.videoWidth * scale), height: Math.round(video.videoHeight * scale) }
    }, LONGEST_SIDE)
    if (!size.width) return
    await page.setViewportSize(size)
    await page.screenshot({ path: part, type: 'jpeg', quality: 80 })
    await rename(part, posterOf(film))
  } finally {
    await browser.close()
    for (const rest of [part, playable]) await rm(rest, { force: true })
  }
}
