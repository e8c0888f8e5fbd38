import { randomUUID } from 'node:crypto'
import { createWriteStream, existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { readdir, readFile, rename, rm, stat, statfs, writeFile } from 'node:fs/promises'
import { extname, join, parse } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { MultipartFile } from '@fastify/multipart'
import fastifyStatic from '@fastify/static'
import type { FastifyRequest } from 'fastify'
import { isReadablePicture } from './pictures'
import { FILE } from '../../app/services/endpoints/general'
import { type RouteModule, ok, refuse, USED_UP } from './routes'
import { runPeriodically } from './run-periodically'
import { getClientId } from './request-limits'
import { createPoster, buildPosterPath } from './video-posters'
import { removeMetadata } from './metadata'
import { createSmallPicture, buildSmallPicturePath } from './small-pictures'
import { defineTable, type Store } from './store'
import { defineDailyLimit, createDailyLimit } from './daily-limit'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/**
 * How long a file is kept that is in no record, in milliseconds. A user may still be writing the text to which a photo
 * belongs.
 */
const UNUSED_FILE_LIFETIME = { ofUsers: 30 * DAY, ofGuests: DAY }

/** Finds URLs of uploaded files, with any host name. */
const FILE_URL_PATTERN = /https?:\/\/[^/"\s]+(\/api\/files\/[\da-f-]{36}\.)/g

/**
 * Files that a browser may display. All others can only be downloaded, because HTML pages and SVG pictures can contain
 * scripts.
 */
const INLINE_EXTENSIONS = /^\.(jpe?g|png|gif|webp|avif|bmp|heic|mp4|m4v|mov|webm|mp3|m4a|aac|wav|ogg)$/

const CROSS_ORIGIN_HEADERS = { 'Access-Control-Allow-Origin': '*', 'Cross-Origin-Resource-Policy': 'cross-origin' }

/**
 * Files that must be readable pictures. HEIC and AVIF are in the list so that they are refused: this backend can't read
 * them, and the app converts them to JPEG.
 */
const PICTURE_EXTENSIONS = /^\.(jpe?g|png|gif|webp|avif|hei[cf])$/

/** Returns the folder of all uploaded files. */
const getUploadFolder = (dataDir: string) => join(dataDir, 'files')

/** Returns the path of an uploaded file on the disk. */
export const buildFilePath = (dataDir: string, name: string) => join(getUploadFolder(dataDir), name)
/** Returns the URL of an uploaded file, with the host name that the client has used. */
export const buildFileUrl = ({ protocol, host }: FastifyRequest, name: string) =>
  `${protocol}://${host}/api/files/${name}`

/** Returns false if a URL belongs to an uploaded file that was removed. Other URLs are not checked. */
export function isFileAvailable(dataDir: string, url: string) {
  const [, name] = /\/api\/files\/([\da-f-]{36}\.\w+)$/.exec(url) ?? []
  return !name || existsSync(buildFilePath(dataDir, name))
}

/** Saves a file that the backend has created, next to the uploaded files. Returns its name. */
export async function saveGeneratedFile(dataDir: string, content: Buffer, extension: string): Promise<string> {
  const name = `${randomUUID()}.${extension}`
  await writeFile(buildFilePath(dataDir, name), content, { flush: true })
  return name
}

/**
 * The user who uploaded each file. The id is the file name without its extension, because with the extension this
 * record would count as using the file.
 */
const UPLOADS = defineTable<{ id: string; owner: number; ending: string }>('uploads')

/** Saves who owns a file, so that it is removed with their account. */
export function saveFileOwner(store: Store, name: string, ownerId: number) {
  const { name: id, ext: ending } = parse(name)
  store.open(UPLOADS).add({ id, owner: ownerId, ending })
}

/** Maximum size of an uploaded file in bytes. */
export const MAX_FILE_SIZE = 200 * 1024 ** 2

/**
 * How many bytes each user has uploaded today. A large album can take several days: the app uploads the rest on the
 * next day.
 */
const UPLOADED_BYTES = defineDailyLimit('sentBytes')
const MAX_UPLOADED_BYTES = 2 * 1024 ** 3
/**
 * Bytes that uploads leave free on the disk, or 5 % of a small disk. On a full disk the backend could not save records
 * any more.
 */
const RESERVED_DISK_SPACE = 1024 ** 3

/** Whether `size` more bytes fit on the disk of `path` without using the reserved space. */
async function hasDiskSpace(size: number, path: string): Promise<boolean> {
  const { bavail, blocks, bsize } = await statfs(path)
  return bavail * bsize - size >= Math.min(RESERVED_DISK_SPACE, (blocks * bsize) / 20)
}

/** Returns the paths of a file, of its poster and of their small versions. They are removed together. */
const getPathsOfAllVersions = (path: string) =>
  [path, buildPosterPath(path)].flatMap((filePath) => [filePath, buildSmallPicturePath(filePath)])

export const files: RouteModule = async ({ api, site, store, bus, dataDir }) => {
  const uploads = store.open(UPLOADS)
  const uploadedBytes = createDailyLimit(store, UPLOADED_BYTES, MAX_UPLOADED_BYTES)
  const folder = getUploadFolder(dataDir)
  mkdirSync(folder, { recursive: true })
  // Removes incomplete uploads from the time when the process was killed.
  for (const name of readdirSync(folder)) if (name.includes('.part')) rmSync(join(folder, name))

  async function removeFiles(names: string[]) {
    for (const name of names) uploads.remove(parse(name).name)
    for (const path of names.flatMap((name) => getPathsOfAllVersions(join(folder, name))))
      await rm(path, { force: true })
  }
  store.onUnusedFiles = removeFiles

  /** Removes old files that no record uses, such as the photo of a form that was never submitted. */
  async function removeUnusedFiles() {
    // Keeps all files after a disk error, because some may belong to damaged records that somebody can still restore.
    if (store.hasLostRecords) return
    const names = (await readdir(folder)).filter((name) => /^[\da-f-]{36}\./.test(name))
    // Posters are removed together with their videos.
    const posters = new Set(names.map(buildPosterPath))
    for (const name of names.filter((fileName) => !posters.has(fileName) && !store.isFileReferenced(fileName))) {
      const lifetime = uploads.get(parse(name).name) ? UNUSED_FILE_LIFETIME.ofUsers : UNUSED_FILE_LIFETIME.ofGuests
      if ((await stat(join(folder, name))).mtimeMs < Date.now() - lifetime) await removeFiles([name])
    }
  }
  runPeriodically(HOUR, { api }, removeUnusedFiles)
  // Runs after the start, when all tables have been loaded.
  api.addHook('onListen', removeUnusedFiles)
  // Also removes the user's files that are in no record, such as the photo of a form that was never submitted.
  bus.on('account-deleted', (userId) =>
    store.removeFilesIfUnused(uploads.where('owner', userId).map(({ id, ending }) => id + ending)),
  )

  await site.register(fastifyStatic, {
    root: folder,
    prefix: '/api/files/',
    decorateReply: false,
    immutable: true,
    maxAge: '365d',
    setHeaders(reply, path) {
      for (const [name, value] of Object.entries(CROSS_ORIGIN_HEADERS)) reply.header(name, value)
      reply.header('X-Content-Type-Options', 'nosniff')
      if (!INLINE_EXTENSIONS.test(extname(path))) reply.header('Content-Disposition', 'attachment')
    },
  })

  site.get<{ Params: { name: string } }>('/api/files/small/:name', async (request, reply) => {
    const { name } = request.params
    if (!/^[\da-f-]{36}\.\w+$/.test(name)) return reply.callNotFound()
    const smallPicturePath = await createSmallPicture(join(folder, name), getClientId(request)).catch(() => undefined)
    if (!smallPicturePath) return reply.redirect(`/api/files/${name}`)
    return reply
      .headers({ ...CROSS_ORIGIN_HEADERS, 'Cache-Control': 'public, max-age=31536000, immutable' })
      .type('image/webp')
      .send(await readFile(smallPicturePath))
  })

  // Records contain URLs with the host name that the sender used. The recipient may use another one, so this replaces
  // it.
  api.addHook('onSend', async (request, _, payload) =>
    typeof payload === 'string'
      ? payload.replace(FILE_URL_PATTERN, `${request.protocol}://${request.host}$1`)
      : payload,
  )

  /** Total size in bytes of the uploads that are arriving now. Several large ones could fill the disk together. */
  let arrivingBytes = 0

  /** Saves an uploaded file and returns its name. */
  async function receiveFile({ file, filename, mimetype }: MultipartFile) {
    const extensions = [extname(filename ?? '').toLowerCase(), `.${mimetype.split('/')[1]}`]
    const name = randomUUID() + (extensions.find((extension) => INLINE_EXTENSIONS.test(extension)) ?? '.bin')
    const path = join(folder, name)
    try {
      await pipeline(file, createWriteStream(`${path}.part`, { flush: true }))
      if (!file.bytesRead) refuse(400, '文件是空的，请重新选择')
      if (file.truncated) refuse(400, '文件过大，请压缩后再上传')
      await removeMetadata(`${path}.part`)
      if (
        extensions.some((extension) => PICTURE_EXTENSIONS.test(extension)) &&
        !(await isReadablePicture(`${path}.part`))
      )
        refuse(400, '图片打不开，可能已损坏，请换一张')
      await rename(`${path}.part`, path)
      return name
    } catch (error) {
      await rm(`${path}.part`, { force: true })
      throw error
    }
  }

  api.post(FILE.UPLOAD, async (request) => {
    const owner = request.user.id
    if (uploadedBytes.isLimitReached(owner)) refuse(USED_UP, '今天上传的照片和视频已到上限，明天可以继续')
    // Counts the size before the file arrives. Otherwise many simultaneous uploads could exceed the limit together.
    const expectedSize = Number(request.headers['content-length'] ?? MAX_FILE_SIZE)
    uploadedBytes.addToCount(owner, expectedSize)
    arrivingBytes += expectedSize
    let part: MultipartFile | undefined
    try {
      if (!(await hasDiskSpace(arrivingBytes, folder))) refuse(USED_UP, '服务器空间已满，内容没有保存')
      part = (await request.file()) ?? refuse(400, '请选择要上传的文件')
      const name = await receiveFile(part)
      if (request.input.text('directory') === 'pet-growth' && part.mimetype.startsWith('video/'))
        void createPoster(join(folder, name), getClientId(request)).catch((error) =>
          console.warn(`No still picture of ${name}:`, error),
        )
      saveFileOwner(store, name, owner)
      return ok(buildFileUrl(request, name))
    } finally {
      arrivingBytes -= expectedSize
      // Corrects the count to the bytes that have arrived, because many uploads break off on a bad network.
      uploadedBytes.addToCount(owner, (part?.file.bytesRead ?? 0) - expectedSize)
    }
  })
}
