import type { FastifyRequest } from 'fastify'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type RouteModule, NOT_POSSIBLE, ok, type PicturePlan, refuse } from '../core/routes'
import { getClientId } from '../core/request-limits'
import { buildFileUrl, saveGeneratedFile, saveFileOwner } from '../core/files'
import { runPictureWork } from '../core/pictures'
import { createPhotoReceiver, normalizePhoto } from './photo-upload'
import { createStickers, type Sticker } from './stickers'

const MEGABYTE = 1024 * 1024

type StickerLink = Omit<Sticker, 'picture'> & { url: string }

/**
 * Formats the reply like a real AI agent, which returns a text with the links in it. With `isOldForm`, the links have
 * no Markdown.
 */
function formatAgentReply(stickers: StickerLink[], isOldForm = false): string {
  const entries = stickers.map(({ title, text, url }, index) =>
    isOldForm
      ? `${index + 1}. **${title}** 配文："${text}" 下载链接：${url}`
      : `${index + 1}. **【${title}】**配文：${text}下载链接：[点击查看](${url})`,
  )
  return ['已根据照片生成 9 个表情包：', ...entries, '链接一天内有效，请及时保存。'].join('\n\n')
}

export const stickerAgent: RouteModule = ({ api, store, bus, dataDir }) => {
  const receivePhoto = createPhotoReceiver(store)
  let plan: PicturePlan = {}
  bus.on('control-pictures', (nextPlan) => (plan = nextPlan))
  bus.on('reset', () => (plan = {}))

  const createStickersFromFile = (request: FastifyRequest, file: Buffer) =>
    runPictureWork(getClientId(request), async () => createStickers(await normalizePhoto(file)))

  api.post(PET_SPACE.MEME_GENERATE, async (request, reply) => {
    const stickers = await createStickersFromFile(request, await receivePhoto(request, reply))
    const names = await Promise.all(stickers.map(({ picture }) => saveGeneratedFile(dataDir, picture, 'jpg')))
    store.runTransaction(() => names.forEach((name) => saveFileOwner(store, name, request.user.id)))
    return ok(names.map((name) => buildFileUrl(request, name)))
  })

  /**
   * This route is open to everybody and to other websites. It creates stickers for one request at a time, so that the
   * users of this backend don't have to wait.
   */
  let isBusy = false
  api.post(PET_SPACE.MEME_TEXT, { config: { open: true, fromAnywhere: true } }, async (request, reply) => {
    reply.header('Access-Control-Allow-Origin', '*')
    const file = await receivePhoto(request, reply, 10 * MEGABYTE)
    if (isBusy) refuse(NOT_POSSIBLE, '正在为别人生成，请稍后再试')
    isBusy = true
    try {
      const stickers = await createStickersFromFile(request, file)
      const stickerLinks = stickers.map(async ({ title, text, picture }): Promise<StickerLink> => {
        const name = await saveGeneratedFile(dataDir, picture, 'jpg')
        return { title, text, url: buildFileUrl(request, name) }
      })
      return ok(formatAgentReply(await Promise.all(stickerLinks), plan.oldForm))
    } finally {
      isBusy = false
    }
  })
}
