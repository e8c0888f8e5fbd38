import { readFile, rm } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import type { CartoonTaskStatus } from '../../app/data/ai/picture'
import { PET_SPACE } from '../../app/services/endpoints/spaces'
import { type Area, ok, type PicturePlan, refuse, route, GONE } from '../core/area'
import { every } from '../core/every'
import { callerOf } from '../core/door'
import { addressOfFile, keepFile, pathOfFile } from '../core/files'
import { inTurn } from '../core/pictures'
import { defineTable } from '../core/store'
import { drawCartoon } from './cartoon'
import { photoReceiver, readPhoto } from './photo'

/** A photo that becomes a cartoon. */
interface PictureTask {
  id: number
  owner: number
  status: CartoonTaskStatus['status']
  /** The names of the two files; the photo goes once it is drawn. */
  photo: string
  picture?: string
  errorMessage?: string
  /** Milliseconds since the epoch. */
  readyAt: number
}

const TASKS = defineTable<PictureTask>('picture_tasks')
/** ms. What a quick agent would take. */
const TIME = 6000
const HOUR = 3_600_000

export const pictureTasks: Area = ({ api, store, bus, dataDir }) => {
  const tasks = store.open(TASKS)
  const receivePhoto = photoReceiver(store)
  let plan: PicturePlan = {}
  bus.on('control-pictures', (next) => (plan = next))
  bus.on('reset', () => (plan = {}))

  async function result({ owner, photo }: PictureTask): Promise<Partial<PictureTask>> {
    try {
      if (plan.failure) return { status: 'FAIL', errorMessage: plan.failure }
      const draw = async () => drawCartoon(await readFile(pathOfFile(dataDir, photo)))
      const cartoon = await inTurn(`user ${owner}`, draw)
      return { status: 'SUCCESS', picture: await keepFile(dataDir, cartoon, 'png') }
    } catch (error) {
      console.error('A cartoon could not be drawn:', error)
      return { status: 'FAIL', errorMessage: '这张照片没能画出来，请换一张试试' }
    }
  }

  const closing = new AbortController()
  api.addHook('onClose', async () => closing.abort())

  /** Stops with the backend, which takes it up again at its next start. */
  async function work(task: PictureTask) {
    const changes = await result(task)
    // Never longer than it takes: the clock may have been ahead when it began.
    const time = Math.min(Math.max(0, task.readyAt - Date.now()), plan.time ?? TIME)
    await wait(time, undefined, { signal: closing.signal }).catch(() => {})
    if (closing.signal.aborted) return
    if (tasks.get(task.id)) tasks.update(task.id, changes)
    await rm(pathOfFile(dataDir, task.photo), { force: true })
  }
  // What nobody has taken by then is forgotten, and its picture goes with it.
  every(HOUR, { api }, () => tasks.removeOldest(({ readyAt }) => Math.abs(Date.now() - readyAt) > 24 * HOUR))
  // What was under way when the backend stopped.
  for (const task of tasks.filter(({ status }) => status === 'RUNNING')) void work(task)

  api.post(PET_SPACE.ASYNC_IMG2IMG, async (request, reply) => {
    const file = await receivePhoto(request, reply)
    const photo = await keepFile(dataDir, await inTurn(callerOf(request), () => readPhoto(file)), 'jpg')
    const readyAt = Date.now() + (plan.time ?? TIME)
    const task = tasks.add({ owner: request.user.id, status: 'RUNNING', photo, readyAt })
    void work(task)
    return ok(task.id)
  })

  api.get(route(PET_SPACE.SEL_IMG_TASK), (request) => {
    const task = tasks.get(request.input.text('taskId'))
    if (task?.owner !== request.user.id) refuse(GONE, '任务不存在或已过期')
    const { status, picture, errorMessage } = task
    return ok<CartoonTaskStatus>({ status, errorMessage, imageUrl: picture && addressOfFile(request, picture) })
  })
}
