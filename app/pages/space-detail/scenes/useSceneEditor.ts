import { ref } from 'vue'
import { useForm } from '../../../composables/useForm'
import { LEAVE_QUESTION } from '../../../composables/useLeaveQuestion'
import {
  bindSceneAction,
  createScene,
  createSceneAction,
  getScene,
  getSceneAction,
  removeSceneAction,
  updateScene,
  updateSceneAction,
  type SceneRecord,
} from '../../../data/devices/scene'
import { convertConfigToTask, convertTaskToSceneRule } from '../../../data/devices/scene-rule'
import { isPlaceholder, type SceneTaskRecord } from '../../../data/devices/scene-task'
import { cachedThingModel } from '../../../data/devices/thing-model'
import { isGone, messageOf, succeeded, type ApiResponse } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import { hideToast, showToast, useAsk } from '../../../shell/overlays'
import { log } from '../../../shell/log'
import { loadTasks } from './load-tasks'
import type { SceneHost } from './useSmartScenes'

const work = () => showToast({ type: 'loading', centered: true })

/** The data of a reply that agrees. Anything else fails with the reason, or with `failed` when there is none. */
async function agreed<Data>(call: Promise<ApiResponse<Data>>, failed: string): Promise<Data> {
  const reply = await call.catch((failure: unknown) => failure as ApiResponse<Data>)
  if (succeeded(reply)) return reply.data as Data
  throw new Error(messageOf(reply, failed), { cause: reply })
}

interface Needs {
  /** Null for a new one. */
  scene: SceneRecord | null
  host: SceneHost
  /** Something has reached the backend. */
  whenStored: () => Promise<unknown>
  whenDone: () => void
}

/**
 * One scene while the user puts it together. Tasks of a scene that exists are stored at once, those of a new one with
 * the scene. A system scene is where a new one starts from.
 */
export function useSceneEditor({ scene, host, whenStored, whenDone }: Needs) {
  const ask = useAsk()
  const isTemplate = !!scene?.isSystem
  /** Null until the scene exists. */
  let sceneId = isTemplate ? null : (scene?.id ?? null)
  const headingOf = (one: SceneRecord | null) => ({ name: one?.name ?? '', icon: one?.icon || 'ri:magic-line' })
  const heading = headingOf(scene)
  const form = useForm({
    start: { ...heading, tasks: [] as SceneTaskRecord[] },
    draft: sceneId === null ? `scene_${host.spaceId()}_${scene?.id ?? 'new'}` : undefined,
    send: save,
  })
  const { values } = form

  /** Another phone may have changed the scene since: what this user has not touched follows. */
  async function readAgain(id: SceneRecord['id']): Promise<SceneRecord> {
    const present = await agreed(getScene(id), '获取场景详情失败')
    const now = headingOf(present)
    for (const field of ['name', 'icon'] as const) {
      if (values[field] === heading[field]) values[field] = now[field]
    }
    Object.assign(heading, now)
    return present
  }

  // ---- Tasks ----

  const loading = ref<'' | 'running' | 'failed'>('')
  let tasksBefore: readonly SceneTaskRecord[] = []
  /** The scene with its tasks as they came. */
  let untouched = ''

  /** The tasks as they are now, with those that this user has added meanwhile. */
  async function readTasks(): Promise<SceneTaskRecord[]> {
    const known = values.tasks.filter(({ isUnbound }) => !isUnbound).map(({ id }) => id)
    const source = sceneId === null ? scene! : { id: sceneId }
    const [tasks] = await Promise.all([
      agreed(loadTasks(source), '加载任务失败'),
      sceneId === null ? undefined : readAgain(sceneId),
    ])
    const ids = [...known, ...tasks.map(({ id }) => id)]
    values.tasks = [...tasks, ...values.tasks.filter(({ id }) => id === null || !ids.includes(id))]
    return tasks
  }

  async function load(): Promise<void> {
    loading.value = 'running'
    try {
      tasksBefore = await readTasks()
      untouched = JSON.stringify({ ...heading, tasks: tasksBefore })
      loading.value = ''
    } catch (failure) {
      log('warn', 'space-detail/scenes', '加载场景任务失败:', scene!.id, failure)
      loading.value = 'failed'
      if (!isGone((failure as Error).cause)) return
      showToast({ title: messageOf(failure, '操作失败') })
      void whenStored()
      whenDone()
    }
  }
  // A draft has its tasks with it.
  if (scene && !values.tasks.length) void load()

  /** The task, with what this user has left alone as another phone may have made it since. */
  async function brought(task: SceneTaskRecord): Promise<SceneTaskRecord> {
    const { name, stored } = task
    const { actionName, config, sceneRule } = await agreed(getSceneAction(task.id!), '更新任务失败')
    const now = convertConfigToTask(config ?? sceneRule, task, cachedThingModel)
    const isRenamed = values.tasks.find(({ id }) => id === task.id)?.name !== name
    return {
      ...task,
      name: isRenamed ? name : actionName || name,
      stored: stored && { ...stored, rule: now.stored?.rule ?? stored.rule },
    }
  }

  /** Stores a task. When that fails halfway, the task knows it, and the next try does the rest. */
  async function store(task: SceneTaskRecord): Promise<SceneTaskRecord> {
    const wanted = task.id === null ? task : await brought(task)
    const sceneRule = convertTaskToSceneRule(wanted, { id: sceneId, name: values.name }, cachedThingModel)
    const action = { actionName: wanted.name, description: sceneRule.description ?? '', sceneRule }
    if (task.id === null) {
      const bound = values.tasks.flatMap(({ id }) => id ?? [])
      task.id = await agreed(createSceneAction(action, bound), '创建任务失败')
      task.isUnbound = true
    } else await agreed(updateSceneAction({ ...action, id: task.id }), '更新任务失败')
    if (task.isUnbound) await agreed(bindSceneAction(sceneId!, task.id), '绑定失败')
    const { name, description } = wanted
    return convertConfigToTask(sceneRule, { id: task.id, name, description }, cachedThingModel)
  }

  /** Takes a task from its editor, in place of the one at `index` or as a new one. True once it is safe. */
  async function takeTask(task: SceneTaskRecord, index: number): Promise<boolean> {
    let taken = task
    if (sceneId !== null) {
      work()
      try {
        taken = await store(task)
      } catch (failure) {
        showToast({ title: messageOf(failure, '操作失败') })
        return false
      }
      void whenStored()
    }
    values.tasks.splice(index < 0 ? values.tasks.length : index, 1, taken)
    showToast({ title: '保存成功', icon: 'success' })
    return true
  }

  async function deleteTask(index: number): Promise<void> {
    const task = values.tasks[index]
    const { id, name } = task
    const own = sceneId
    if (isTemplate && own === null) return showToast({ title: '该场景为预设场景，请保存后删除' })
    if (id !== null && own !== null) {
      work()
      try {
        // Another phone may have taken the others away.
        await readTasks()
      } catch (failure) {
        return showToast({ title: messageOf(failure, '操作失败') })
      }
      hideToast()
      const isLast = values.tasks.every((one) => one.id === null || one.isUnbound || one.id === id)
      if (isLast) return showToast({ title: '至少保留一个任务' })
      const isDeleted = await ask({
        title: '确认删除',
        content: `确定要删除任务"${name}"吗？`,
        confirmText: '删除',
        theme: 'error',
        deed: () => removeSceneAction(own, id),
        failed: '删除失败',
      })
      if (!isDeleted) return
      showToast({ title: '移除成功', icon: 'success' })
      void whenStored()
    }
    values.tasks = values.tasks.filter((one) => (id === null ? one !== task : one.id !== id))
  }

  // ---- The scene ----

  /** What keeps the scene from being saved, in words for the user. */
  function whatIsMissing(): string {
    if (!values.name.trim()) return '请输入场景名称'
    // Tasks that an existing scene has, but that have not come, are safe.
    if (!values.tasks.length && (sceneId === null || !loading.value)) return '请至少添加一个任务'
    const isMissing = (side: SceneTaskRecord['action' | 'condition']) => !side.device || isPlaceholder(side)
    for (const { triggerType, condition, action } of sceneId === null ? values.tasks : []) {
      if (triggerType === 'condition' && isMissing(condition)) return '请为任务选择监测设备'
      if (isMissing(action)) return '请为任务选择控制设备'
    }
    return ''
  }

  const hasSceneTaskChanges = () =>
    values.tasks.length !== tasksBefore.length ||
    values.tasks.some(
      ({ name, description }, i) => name !== tasksBefore[i].name || description !== tasksBefore[i].description,
    )

  /** Stores what has no id yet, one after the other. True when nothing is left. */
  async function storeNewTasks(): Promise<boolean> {
    const waiting = values.tasks.filter(({ id, isUnbound }) => id === null || isUnbound)
    if (!waiting.length) return true
    let created = 0
    let reason = ''
    showToast({ title: `正在创建 ${waiting.length} 个任务...`, type: 'loading', centered: true })
    for (const task of waiting) {
      try {
        const stored = await store(task)
        values.tasks = values.tasks.map((one) => (one === task ? stored : one))
        created++
      } catch (failure) {
        reason = (failure as Error).message
      }
    }
    const failed = waiting.length - created
    if (!failed) showToast({ title: `成功创建 ${created} 个任务`, icon: 'success' })
    else {
      const title = `创建完成：成功 ${created} 个，失败 ${failed} 个。${reason}`
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    return !failed
  }

  /** True when all of it is stored; if not, what is missing stays in the editor for another try. */
  async function save(): Promise<boolean> {
    const missing = whatIsMissing()
    if (missing) {
      showToast({ title: missing })
      return false
    }
    const isNew = sceneId === null
    const spaceId = host.spaceId() || undefined
    let isOn = false
    work()
    try {
      const now = sceneId === null ? null : await readAgain(sceneId)
      isOn = now?.enabled === 1
      const changes = {
        name: values.name.trim(),
        remark: (now ?? scene)?.remark ?? '',
        icon: values.icon,
        enabled: isOn ? 1 : 0,
        systemSceneId: (isTemplate ? scene?.id : now?.systemSceneId) ?? undefined,
        spaceId,
      } as const
      if (sceneId === null) sceneId = await agreed(createScene(changes), '保存失败')
      else await agreed(updateScene({ ...changes, id: sceneId }), '保存失败')
    } catch (failure) {
      showToast({ title: messageOf(failure, '操作失败') })
      return false
    }
    // From here on the scene itself keeps what the user has made.
    form.discard()
    Object.assign(heading, { name: values.name, icon: values.icon })
    showToast({ title: isNew ? '创建成功' : '更新成功', icon: 'success' })
    if (isOn && hasSceneTaskChanges()) {
      const title = '场景已更新，请重启场景使修改生效'
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    const isWhole = await storeNewTasks()
    await whenStored()
    trackEventAsync('保存预设场景', { spaceId, spaceType: host.templateId(), sceneId, sceneName: values.name.trim() })
    if (isWhole) whenDone()
    return isWhole
  }

  /**
   * The user is on the way out, perhaps by accident: a draft stays when it holds anything of the user's, and what has
   * no draft is asked for. True when the user may go.
   */
  async function leave(): Promise<boolean> {
    if (JSON.stringify(values) === untouched) form.discard()
    const { name, icon, tasks } = values
    const isChanged = name !== heading.name || icon !== heading.icon || tasks.some(({ id }) => id === null)
    return sceneId === null || !isChanged || ask(LEAVE_QUESTION)
  }

  return { ...form, loading, leave, load, takeTask, deleteTask }
}
