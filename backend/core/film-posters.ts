import { execFile } from 'node:child_process'
import { link, rename, rm } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { findChromium } from '../../scripts/chromium.mjs'
import { createTurns } from './turns'

const FILM = /\.(mp4|mov|avi|wmv|flv|mkv)$/i
const LONGEST_SIDE = 720
/** Those of a 4K film. One of 8K may take a gigabyte of memory. */
const MOST_PIXELS = '9e6'
/** ms. A film that is in order takes less. */
const PATIENCE = 8000

/** Where the still picture of a film lies: beside it, by its path or by its address. */
export const posterOf = (film: string) => (FILM.test(film) ? film.replace(FILM, '.jpg') : `${film}_thumb.jpg`)

const inTurn = createTurns(1)
/** Takes a film's first picture with what this machine has. Without anything the app shows a picture of its own. */
export const makePoster = (film: string, caller: string): Promise<void> => inTurn(caller, () => drawPoster(film))

async function drawPoster(film: string): Promise<void> {
  const part = `${posterOf(film)}.part`
  try {
    if ((await drawByFfmpeg(film, part)) || (await drawByBrowser(film, part))) await rename(part, posterOf(film))
  } finally {
    await rm(part, { force: true })
  }
}

/** False where it is not installed. Films come from anybody: they may lead to no other file, and not fill the memory. */
async function drawByFfmpeg(film: string, picture: string): Promise<boolean> {
  const kinds = ['-protocol_whitelist', 'file', '-format_whitelist', 'mov,matroska,avi,asf']
  // Else it would read the beginning of every picture track first, and a small file may have hundreds.
  const limits = [...kinds, '-max_pixels', MOST_PIXELS, '-threads', '1', '-nofind_stream_info']
  const scale = `scale='min(1,${LONGEST_SIDE}/max(iw,ih))*iw':-2`
  const still = ['-frames:v', '1', '-vf', scale, '-f', 'image2', '-c:v', 'mjpeg', '-q:v', '4']
  const args = ['-nostdin', '-loglevel', 'error', ...limits, '-i', film, ...still, '-y', picture]
  try {
    await promisify(execFile)('ffmpeg', args, { timeout: PATIENCE, killSignal: 'SIGKILL' })
    return true
  } catch (error) {
    if ((error as { code?: unknown }).code === 'ENOENT') return false
    throw error
  }
}

/** False where there is none. Its sandbox needs an ordinary user: for root the browser does not start. */
async function drawByBrowser(film: string, picture: string): Promise<boolean> {
  const executablePath = findChromium()
  if (!executablePath) return false
  const { chromium } = await import('playwright-core')
  // Each thread holds whole pictures of its own.
  const browser = await chromium.launch({ executablePath, chromiumSandbox: true, args: ['--video-threads=1'] })
  // A browser saves films with the ending that phones give them (.mov), instead of playing them.
  const playable = `${film}.part.mp4`
  try {
    await link(film, playable)
    const page = await browser.newPage()
    page.setDefaultTimeout(PATIENCE)
    await page.goto(pathToFileURL(playable).href)
    await page.waitForFunction(() => {
      const { networkState, NETWORK_NO_SOURCE, readyState, HAVE_CURRENT_DATA } = document.querySelector('video')!
      // What is no film has no size, either.
      return networkState === NETWORK_NO_SOURCE || readyState >= HAVE_CURRENT_DATA
    })
    const size = await page.evaluate((longest) => {
      const video = document.querySelector('video')!
      video.controls = false
      video.pause()
      const scale = Math.min(1, longest / Math.max(video.videoWidth, video.videoHeight))
      return { width: Math.round(video.videoWidth * scale), height: Math.round(video.videoHeight * scale) }
    }, LONGEST_SIDE)
    if (!size.width) throw new Error('no picture in this film')
    await page.setViewportSize(size)
    await page.screenshot({ path: picture, type: 'jpeg', quality: 80 })
    return true
  } finally {
    await browser.close()
    await rm(playable, { force: true })
  }
}
