import { randomUUID } from 'node:crypto'
import { createWriteStream, existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { readdir, readFile, rename, rm, stat, statfs, writeFile } from 'node:fs/promises'
import { extname, join, parse } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { MultipartFile } from '@fastify/multipart'
import fastifyStatic from '@fastify/static'
import type { FastifyRequest } from 'fastify'
import { isPicture } from './pictures'
import { FILE } from '../../app/services/endpoints/general'
import { type Area, ok, refuse, USED_UP } from './area'
import { every } from './every'
import { callerOf } from './door'
import { makePoster, posterOf } from './film-posters'
import { forgetPlace } from './hidden-data'
import { makeSmallVersion, smallVersionOf } from './small-pictures'
import { defineTable, type Store } from './store'
import { defineTries, triesOf } from './tries'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** How long a file stays that no record names: a user's may be in a text that is still being written. */
const GRACE = { users: 30 * DAY, strangers: DAY }

/** The address of an uploaded file, under whatever name this machine had when it came. */
const ADDRESS = /https?:\/\/[^/"\s]+(\/api\/files\/[\da-f-]{36}\.)/g

/** What a browser may show at once. Everything else is only ever downloaded: a page or a drawing could run scripts. */
const SHOWN = /^\.(jpe?g|png|gif|webp|avif|bmp|heic|mp4|m4v|mov|webm|mp3|m4a|aac|wav|ogg)$/

const FROM_ANYWHERE = { 'Access-Control-Allow-Origin': '*', 'Cross-Origin-Resource-Policy': 'cross-origin' }

/** What a phone keeps as HEIC or AVIF, it sends as JPEG: nothing here can draw the former. */
const PICTURE = /^\.(jpe?g|png|gif|webp|avif|hei[cf])$/

const folderIn = (dataDir: string) => join(dataDir, 'files')

/** Where a kept file lies on the disk, and where the one who asks finds it. */
export const pathOfFile = (dataDir: string, name: string) => join(folderIn(dataDir), name)
export const addressOfFile = ({ protocol, host }: FastifyRequest, name: string) =>
  `${protocol}://${host}/api/files/${name}`

/** False for the address of an uploaded file that has gone since. */
export function isFileThere(dataDir: string, address: string) {
  const [, name] = /\/api\/files\/([\da-f-]{36}\.\w+)$/.exec(address) ?? []
  return !name || existsSync(pathOfFile(dataDir, name))
}

/** Keeps something that the backend has made, as if it had been uploaded. Answers its name. */
export async function keepFile(dataDir: string, content: Buffer, ending: string): Promise<string> {
  const name = `${randomUUID()}.${ending}`
  await writeFile(pathOfFile(dataDir, name), content, { flush: true })
  return name
}

/** Who has sent a file. Its id is the file's name without the ending: with it the file would count as in use. */
const UPLOADS = defineTable<{ id: string; owner: number; ending: string }>('uploads')

/** From now on the file goes with this user at the latest. */
export function noteOwner(store: Store, name: string, owner: number) {
  const { name: id, ext: ending } = parse(name)
  store.open(UPLOADS).add({ id, owner, ending })
}

/** In bytes. */
export const LARGEST_FILE = 200 * 1024 ** 2

/** How many bytes each user has sent. Albums of years take longer than a day: the app sends the rest on the next. */
const SENT = defineTries('sentBytes')
const MOST_SENT = 2 * 1024 ** 3
/** In bytes. Uploads leave this much of the disk free, or 5 % of a small disk, because a full disk saves no record or meal. */
const RESERVE = 1024 ** 3

/** Whether the disk of `path` has room for `size` more bytes without using the reserve. */
async function hasRoomFor(size: number, path: string): Promise<boolean> {
  const { bavail, blocks, bsize } = await statfs(path)
  return bavail * bsize - size >= Math.min(RESERVE, (blocks * bsize) / 20)
}

/** A file and all that may have been made from it: they go together. */
const madeOf = (path: string) => [path, posterOf(path)].flatMap((one) => [one, smallVersionOf(one)])

export const files: Area = async ({ api, site, store, bus, dataDir }) => {
  const uploads = store.open(UPLOADS)
  const sent = triesOf(store, SENT, MOST_SENT)
  const folder = folderIn(dataDir)
  mkdirSync(folder, { recursive: true })
  // Pieces of uploads that were under way when the process was killed.
  for (const name of readdirSync(folder)) if (name.includes('.part')) rmSync(join(folder, name))

  async function remove(names: string[]) {
    for (const name of names) uploads.remove(parse(name).name)
    for (const path of names.flatMap((name) => madeOf(join(folder, name)))) await rm(path, { force: true })
  }
  store.onUnusedFiles = remove

  /** Removes what no record names, such as the photo of a form that was given up. */
  async function tidy() {
    // Some files may belong to damaged records that somebody can still rescue.
    if (store.hasLosses) return
    const names = (await readdir(folder)).filter((name) => /^[\da-f-]{36}\./.test(name))
    // Still pictures stay for as long as their films.
    const posters = new Set(names.map(posterOf))
    for (const name of names.filter((one) => !posters.has(one) && !store.namesFile(one))) {
      const grace = uploads.get(parse(name).name) ? GRACE.users : GRACE.strangers
      if ((await stat(join(folder, name))).mtimeMs < Date.now() - grace) await remove([name])
    }
  }
  every(HOUR, { api }, tidy)
  // By then all records are known.
  api.addHook('onListen', tidy)
  // Also those that no record names, such as the photo of a form that was never sent.
  bus.on('account-deleted', (userId) =>
    store.doubtFiles(uploads.where('owner', userId).map(({ id, ending }) => id + ending)),
  )

  await site.register(fastifyStatic, {
    root: folder,
    prefix: '/api/files/',
    decorateReply: false,
    immutable: true,
    maxAge: '365d',
    setHeaders(reply, path) {
      for (const [name, value] of Object.entries(FROM_ANYWHERE)) reply.header(name, value)
      reply.header('X-Content-Type-Options', 'nosniff')
      if (!SHOWN.test(extname(path))) reply.header('Content-Disposition', 'attachment')
    },
  })

  site.get<{ Params: { name: string } }>('/api/files/small/:name', async (request, reply) => {
    const { name } = request.params
    if (!/^[\da-f-]{36}\.\w+$/.test(name)) return reply.callNotFound()
    const small = await makeSmallVersion(join(folder, name), callerOf(request)).catch(() => undefined)
    if (!small) return reply.redirect(`/api/files/${name}`)
    return reply
      .headers({ ...FROM_ANYWHERE, 'Cache-Control': 'public, max-age=31536000, immutable' })
      .type('image/webp')
      .send(await readFile(small))
  })

  // Records keep an address with the name that this machine had for the sender. The reader may know it by another.
  api.addHook('onSend', async (request, _, payload) =>
    typeof payload === 'string' ? payload.replace(ADDRESS, `${request.protocol}://${request.host}$1`) : payload,
  )

  /** Total size in bytes of the uploads that are arriving now, because several large ones could fill the disk together. */
  let arriving = 0

  /** Answers the name of the new file. */
  async function receive({ file, filename, mimetype }: MultipartFile) {
    const endings = [extname(filename ?? '').toLowerCase(), `.${mimetype.split('/')[1]}`]
    const name = randomUUID() + (endings.find((one) => SHOWN.test(one)) ?? '.bin')
    const path = join(folder, name)
    try {
      await pipeline(file, createWriteStream(`${path}.part`, { flush: true }))
      if (!file.bytesRead) refuse(400, '文件是空的，请重新选择')
      if (file.truncated) refuse(400, '文件过大，请压缩后再上传')
      await forgetPlace(`${path}.part`)
      if (endings.some((one) => PICTURE.test(one)) && !(await isPicture(`${path}.part`)))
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
    if (sent.areUsedUp(owner)) refuse(USED_UP, '今天上传的照片和视频已到上限，明天可以继续')
    // Counted before it arrives: many at once would go far beyond the limit together.
    const announced = Number(request.headers['content-length'] ?? LARGEST_FILE)
    sent.count(owner, announced)
    arriving += announced
    let part: MultipartFile | undefined
    try {
      if (!(await hasRoomFor(arriving, folder))) refuse(USED_UP, '服务器空间已满，内容没有保存')
      part = (await request.file()) ?? refuse(400, '请选择要上传的文件')
      const name = await receive(part)
      if (request.input.text('directory') === 'pet-growth' && part.mimetype.startsWith('video/'))
        void makePoster(join(folder, name), callerOf(request)).catch((error) =>
          console.warn(`No still picture of ${name}:`, error),
        )
      noteOwner(store, name, owner)
      return ok(addressOfFile(request, name))
    } finally {
      arriving -= announced
      // In the end only what has arrived counts: a bad network cuts many uploads short.
      sent.count(owner, (part?.file.bytesRead ?? 0) - announced)
    }
  })
}
