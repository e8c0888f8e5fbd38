import { readFile, rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { CartoonTaskStatus } from '../../app/data/ai/picture'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type RouteModule, ok, type PicturePlan, refuse, toRoutePath, GONE } from '../core/routes'
import { runPeriodically } from '../core/run-periodically'
import { getClientId } from '../core/request-limits'
import { buildFileUrl, saveGeneratedFile, buildFilePath } from '../core/files'
import { runPictureWork } from '../core/pictures'
import { defineTable } from '../core/store'
import { drawCartoon } from './cartoon'
import { createPhotoReceiver, normalizePhoto } from './photo-upload'

/** A task to draw a cartoon from a photo. */
interface PictureTask {
  id: number
  owner: number
  status: CartoonTaskStatus['status']
  /** Names of the two files. The photo is deleted when the cartoon is finished. */
  photo: string
  picture?: string
  errorMessage?: string
  /** Milliseconds since the epoch. */
  readyAt: number
}

const TASKS = defineTable<PictureTask>('picture_tasks')
/** How long drawing a cartoon takes at least, as with a real service. */
const DRAWING_TIME_MS = 6000
const HOUR = 3_600_000

export const pictureTasks: RouteModule = ({ api, store, bus, dataDir }) => {
  const tasks = store.open(TASKS)
  const receivePhoto = createPhotoReceiver(store)
  let plan: PicturePlan = {}
  bus.on('control-pictures', (nextPlan) => (plan = nextPlan))
  bus.on('reset', () => (plan = {}))

  async function drawTaskPicture({ owner, photo }: PictureTask): Promise<Partial<PictureTask>> {
    try {
      if (plan.failure) return { status: 'FAIL', errorMessage: plan.failure }
      const drawPhotoAsCartoon = async () => drawCartoon(await readFile(buildFilePath(dataDir, photo)))
      const cartoon = await runPictureWork(`user ${owner}`, drawPhotoAsCartoon)
      return { status: 'SUCCESS', picture: await saveGeneratedFile(dataDir, cartoon, 'png') }
    } catch (error) {
      console.error('A cartoon could not be drawn:', error)
      return { status: 'FAIL', errorMessage: '这张照片没能画出来，请换一张试试' }
    }
  }

  const closing = new AbortController()
  api.addHook('onClose', async () => closing.abort())

  /**
   * Draws the cartoon and saves the result when the drawing time is over. If the backend closes before that, it
   * repeats the task after the next start.
   */
  async function finishPictureTask(task: PictureTask) {
    const changes = await drawTaskPicture(task)
    // Never waits longer than the drawing time, because the clock may have been wrong when the task began.
    const remainingTime = Math.min(Math.max(0, task.readyAt - Date.now()), plan.time ?? DRAWING_TIME_MS)
    await wait(remainingTime, undefined, { signal: closing.signal }).catch(() => {})
    if (closing.signal.aborted) return
    if (tasks.get(task.id)) tasks.update(task.id, changes)
    await rm(buildFilePath(dataDir, task.photo), { force: true })
  }
  // Removes tasks after a day, together with their pictures.
  runPeriodically(HOUR, { api }, () => tasks.removeOldest(({ readyAt }) => Math.abs(Date.now() - readyAt) > 24 * HOUR))
  // Continues the tasks that were running when the backend stopped.
  for (const task of tasks.filter(({ status }) => status === 'RUNNING')) void finishPictureTask(task)

  api.post(PET_SPACE.ASYNC_IMG2IMG, async (request, reply) => {
    const file = await receivePhoto(request, reply)
    const photo = await saveGeneratedFile(
      dataDir,
      await runPictureWork(getClientId(request), () => normalizePhoto(file)),
      'jpg',
    )
    const readyAt = Date.now() + (plan.time ?? DRAWING_TIME_MS)
    const task = tasks.add({ owner: request.user.id, status: 'RUNNING', photo, readyAt })
    void finishPictureTask(task)
    return ok(task.id)
  })

  api.get(toRoutePath(PET_SPACE.SEL_IMG_TASK), (request) => {
    const task = tasks.get(request.input.text('taskId'))
    if (task?.owner !== request.user.id) refuse(GONE, '任务不存在或已过期')
    const { status, picture, errorMessage } = task
    return ok<CartoonTaskStatus>({ status, errorMessage, imageUrl: picture && buildFileUrl(request, picture) })
  })
}
