import type { FastifyRequest } from 'fastify'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type Area, NOT_POSSIBLE, ok, type PicturePlan, refuse } from '../core/area'
import { callerOf } from '../core/door'
import { addressOfFile, keepFile, noteOwner } from '../core/files'
import { inTurn } from '../core/pictures'
import { photoReceiver, readPhoto } from './photo'
import { makeStickers, type Sticker } from './stickers'

const MB = 1024 * 1024

type Shown = Omit<Sticker, 'picture'> & { url: string }

/** Agents talk; what they have to hand over stands in the midst of it. */
function tell(stickers: Shown[], oldForm = false): string {
  const entries = stickers.map(({ title, text, url }, place) =>
    oldForm
      ? `${place + 1}. **${title}** 配文："${text}" 下载链接：${url}`
      : `${place + 1}. **【${title}】**配文：${text}下载链接：[点击查看](${url})`,
  )
  return ['已根据照片生成 9 个表情包：', ...entries, '链接一天内有效，请及时保存。'].join('\n\n')
}

export const stickerAgent: Area = ({ api, store, bus, dataDir }) => {
  const receivePhoto = photoReceiver(store)
  let plan: PicturePlan = {}
  bus.on('control-pictures', (next) => (plan = next))
  bus.on('reset', () => (plan = {}))

  const draw = (request: FastifyRequest, file: Buffer) =>
    inTurn(callerOf(request), async () => makeStickers(await readPhoto(file)))

  api.post(PET_SPACE.MEME_GENERATE, async (request, reply) => {
    const stickers = await draw(request, await receivePhoto(request, reply))
    const names = await Promise.all(stickers.map(({ picture }) => keepFile(dataDir, picture, 'jpg')))
    store.run(() => names.forEach((name) => noteOwner(store, name, request.user.id)))
    return ok(names.map((name) => addressOfFile(request, name)))
  })

  /** Anybody may ask, from any site: one at a time, or strangers would keep the machine from its own users. */
  let isBusy = false
  api.post(PET_SPACE.MEME_TEXT, { config: { open: true, fromAnywhere: true } }, async (request, reply) => {
    reply.header('Access-Control-Allow-Origin', '*')
    const file = await receivePhoto(request, reply, 10 * MB)
    if (isBusy) refuse(NOT_POSSIBLE, '正在为别人生成，请稍后再试')
    isBusy = true
    try {
      const stickers = await draw(request, file)
      const shown = stickers.map(async ({ title, text, picture }): Promise<Shown> => {
        const name = await keepFile(dataDir, picture, 'jpg')
        return { title, text, url: addressOfFile(request, name) }
      })
      return ok(tell(await Promise.all(shown), plan.oldForm))
    } finally {
      isBusy = false
    }
  })
}
