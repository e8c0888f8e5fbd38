import { execFile } from 'node:child_process'
import { link, rename, rm } from 'node:fs/promises'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { findChromium } from '../../scripts/chromium.mjs'
import { createFairQueue } from './fair-queue'

const VIDEO_EXTENSION = /\.(mp4|mov|avi|wmv|flv|mkv)$/i
/** Maximum width and height of a poster. */
const MAX_SIDE = 720
/** Maximum number of pixels of a video frame, enough for 4K. An 8K video may need a gigabyte of memory. */
const MAX_PIXELS = '9e6'
/** Maximum time to create a poster. An intact video needs less. */
const TIMEOUT_MS = 8000

/**
 * Returns the path or URL of the poster of a video, which is in the same folder. A poster is a picture that is shown
 * before the video plays.
 */
export const buildPosterPath = (videoPath: string) =>
  VIDEO_EXTENSION.test(videoPath) ? videoPath.replace(VIDEO_EXTENSION, '.jpg') : `${videoPath}_thumb.jpg`

const runInTurn = createFairQueue(1)
/**
 * Saves the first frame of a video as its poster, with ffmpeg or a browser. If neither is installed, there is no
 * poster, and the app shows another picture.
 */
export const createPoster = (videoPath: string, clientId: string): Promise<void> =>
  runInTurn(clientId, () => savePoster(videoPath))

async function savePoster(videoPath: string): Promise<void> {
  const partPath = `${buildPosterPath(videoPath)}.part`
  try {
    if ((await savePosterWithFfmpeg(videoPath, partPath)) || (await savePosterWithBrowser(videoPath, partPath)))
      await rename(partPath, buildPosterPath(videoPath))
  } finally {
    await rm(partPath, { force: true })
  }
}

/**
 * Returns false if ffmpeg is not installed. Anybody can upload a video, so the options keep ffmpeg from opening other
 * files and from filling the memory.
 */
async function savePosterWithFfmpeg(videoPath: string, posterPath: string): Promise<boolean> {
  const formatOptions = ['-protocol_whitelist', 'file', '-format_whitelist', 'mov,matroska,avi,asf']
  // `-nofind_stream_info`: otherwise ffmpeg would read the start of every video track, and a small file may have
  // hundreds.
  const inputOptions = [...formatOptions, '-max_pixels', MAX_PIXELS, '-threads', '1', '-nofind_stream_info']
  const scale = `scale='min(1,${MAX_SIDE}/max(iw,ih))*iw':-2`
  const outputOptions = ['-frames:v', '1', '-vf', scale, '-f', 'image2', '-c:v', 'mjpeg', '-q:v', '4']
  const args = ['-nostdin', '-loglevel', 'error', ...inputOptions, '-i', videoPath, ...outputOptions, '-y', posterPath]
  try {
    await promisify(execFile)('ffmpeg', args, { timeout: TIMEOUT_MS, killSignal: 'SIGKILL' })
    return true
  } catch (error) {
    if ((error as { code?: unknown }).code === 'ENOENT') return false
    throw error
  }
}

/**
 * Returns false if no browser is installed. Fails if this process runs as root, because the browser's sandbox doesn't
 * allow that.
 */
async function savePosterWithBrowser(videoPath: string, posterPath: string): Promise<boolean> {
  const executablePath = findChromium()
  if (!executablePath) return false
  const { chromium } = await import('playwright-core')
  // Uses one thread, because each thread keeps whole frames in memory.
  const browser = await chromium.launch({ executablePath, chromiumSandbox: true, args: ['--video-threads=1'] })
  // A browser would download a .mov file instead of playing it, so the video gets another name.
  const playablePath = `${videoPath}.part.mp4`
  try {
    await link(videoPath, playablePath)
    const page = await browser.newPage()
    page.setDefaultTimeout(TIMEOUT_MS)
    await page.goto(pathToFileURL(playablePath).href)
    await page.waitForFunction(() => {
      const { networkState, NETWORK_NO_SOURCE, readyState, HAVE_CURRENT_DATA } = document.querySelector('video')!
      // Also stops waiting when the browser has found no video in the file. Its width is 0 then.
      return networkState === NETWORK_NO_SOURCE || readyState >= HAVE_CURRENT_DATA
    })
    const size = await page.evaluate((maxSide) => {
      const video = document.querySelector('video')!
      video.controls = false
      video.pause()
      const scale = Math.min(1, maxSide / Math.max(video.videoWidth, video.videoHeight))
      return { width: Math.round(video.videoWidth * scale), height: Math.round(video.videoHeight * scale) }
    }, MAX_SIDE)
    if (!size.width) throw new Error('no picture in this film')
    await page.setViewportSize(size)
    await page.screenshot({ path: posterPath, type: 'jpeg', quality: 80 })
    return true
  } finally {
    await browser.close()
    await rm(playablePath, { force: true })
  }
}
