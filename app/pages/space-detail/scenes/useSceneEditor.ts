import { onScopeDispose, ref } from 'vue'
import { useForm } from '../../../composables/useForm'
import { LEAVE_QUESTION } from '../../../composables/useLeaveQuestion'
import { useAutoRetry } from '../../../composables/useAutoRefresh'
import { createScene, getScene, removeSceneAction, updateScene, type SceneRecord } from '../../../data/devices/scene'
import { replacePlaceholderDevices, isPlaceholderDevice, type SceneTaskRecord } from '../../../data/devices/scene-task'
import { oneAtATime } from '../../../services/one-at-a-time'
import { isGoneError } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import { showLoading, showToast, useAskUser } from '../../../shell/overlays'
import { log } from '../../../shell/log'
import { DOUBLE_TAP_MS } from '../../../shell/useAccidentalTapBlocker'
import { loadTasks } from './load-tasks'
import { agreed, storeTask } from './store-task'
import type { SmartScenes } from './useSmartScenes'

/** Says why something was not done. */
function tell(failure: unknown): false {
  showToast({ title: (failure as Error).message })
  return false
}

interface Needs {
  /** Null for a new one. */
  scene: SceneRecord | null
  scenes: Pick<SmartScenes, 'host' | 'refresh' | 'offerToSwitchOn'>
  /** There is nothing left to edit; with the id of a scene that was made. */
  whenDone: (made?: SceneRecord['id']) => void
  /** Something is missing in a task. */
  openTask: (task: SceneTaskRecord) => void
}

/**
 * One scene while the user puts it together. Tasks of a scene that exists are stored at once, those of a new one with
 * the scene. A system scene is where a new one starts from.
 */
export function useSceneEditor({ scene, scenes, whenDone, openTask }: Needs) {
  const askUser = useAskUser()
  const { host, refresh } = scenes
  const isTemplate = !!scene?.isSystem
  const isOwn = !!scene && !isTemplate
  const headingOf = (one: SceneRecord | null) => ({ name: one?.name ?? '', icon: one?.icon || 'ri:magic-line' })
  const heading = headingOf(scene)
  const form = useForm({
    /** The id is null until the scene exists. The draft keeps it: the app may end before all tasks are stored. */
    initialValues: { id: isOwn ? scene.id : null, ...heading, tasks: [] as SceneTaskRecord[] },
    draftName: isOwn ? undefined : `scene_${host.spaceId()}_${scene?.id ?? 'new'}`,
    send: save,
  })
  const { values } = form

  function close(): void {
    form.discardDraft()
    void refresh()
    whenDone()
  }

  /** Another phone may have changed the scene since: what this user has not touched follows. */
  async function readAgain(id: SceneRecord['id']): Promise<SceneRecord> {
    const present = await agreed(getScene(id), '获取场景详情失败').catch((failure: Error) => {
      // Another phone has deleted it.
      if (isGoneError(failure.cause)) close()
      throw failure
    })
    const now = headingOf(present)
    for (const field of ['name', 'icon'] as const) {
      if (values[field] === heading[field]) values[field] = now[field]
    }
    Object.assign(heading, now)
    return present
  }

  // ---- Tasks ----

  const isLoading = ref(false)
  const trouble = ref('')
  let tasksBefore: readonly SceneTaskRecord[] = []
  /** The scene with its tasks as they came. */
  let untouched = JSON.stringify({ id: isOwn ? scene.id : null, ...heading, tasks: [] })

  /** A system scene does not say for which devices of the space it is. */
  const chooseDevices = () => void (values.id === null && replacePlaceholderDevices(values.tasks, host.devices()))

  /** The tasks as they are now, with those that this user has added meanwhile. */
  async function readTasks(): Promise<SceneTaskRecord[]> {
    const known = values.tasks.filter(({ isUnbound }) => !isUnbound).map(({ id }) => id)
    const { id: sceneId } = values
    const [tasks] = await Promise.all([
      agreed(loadTasks(sceneId === null ? scene! : { id: sceneId }), '加载任务失败'),
      sceneId === null ? undefined : readAgain(sceneId),
    ])
    const ids = [...known, ...tasks.map(({ id }) => id)]
    values.tasks = [...tasks, ...values.tasks.filter(({ id }) => id === null || !ids.includes(id))]
    chooseDevices()
    return tasks
  }

  async function load(): Promise<void> {
    isLoading.value = true
    try {
      tasksBefore = await readTasks()
      untouched = JSON.stringify({ id: values.id, ...heading, tasks: tasksBefore })
      trouble.value = ''
    } catch (failure) {
      log('warn', 'space-detail/scenes', '加载场景任务失败:', scene!.id, failure)
      trouble.value = (failure as Error).message
      if (isGoneError((failure as Error).cause)) tell(failure)
    }
    isLoading.value = false
  }
  useAutoRetry(() => ({ errorMessage: trouble, isLoading, refresh: load }))
  // A draft has its tasks with it.
  if (scene && !values.tasks.length) void load()
  else chooseDevices()

  /** The task, with what this user has left alone as another phone may have made it since. */
  async function brought(task: SceneTaskRecord, before: SceneTaskRecord | null): Promise<SceneTaskRecord> {
    const tasks = await readTasks()
    if (task.id === null || task.isUnbound) return task
    const now = tasks.find(({ id }) => id === task.id)
    if (!now) {
      // What is stored for it now would never run.
      task.id = null
      throw new Error('这个任务已被删除，再点一次保存会重新添加')
    }
    const { name, stored } = task
    return {
      ...task,
      name: name === before?.name ? now.name : name,
      stored: stored && { ...stored, rule: now.stored?.rule ?? stored.rule },
    }
  }

  /** Takes a task from its editor, in place of what it was before or as a new one. True once it is safe. */
  async function takeTask(task: SceneTaskRecord, before: SceneTaskRecord | null): Promise<boolean> {
    let taken = task
    if (values.id !== null) {
      const endLoading = showLoading('保存中...')
      try {
        taken = await storeTask(await brought(task, before), values)
      } catch (failure) {
        return tell(failure)
      } finally {
        endLoading()
      }
      void refresh()
    }
    const place = values.tasks.findIndex((one) => one === before || (one.id !== null && one.id === taken.id))
    values.tasks.splice(place < 0 ? values.tasks.length : place, 1, taken)
    chooseDevices()
    showToast({ title: '保存成功', icon: 'success' })
    return true
  }

  let isOver = false
  onScopeDispose(() => (isOver = true))
  const { run: deleteTask } = oneAtATime(async (task: SceneTaskRecord): Promise<void> => {
    const { id, name } = task
    const { id: sceneId } = values
    if (isTemplate && sceneId === null) return showToast({ title: '该场景为预设场景，请保存后删除' })
    if (id !== null && sceneId !== null) {
      const endLoading = showLoading('加载中...')
      try {
        // Another phone may have taken the others away.
        await readTasks()
      } catch (failure) {
        return void tell(failure)
      } finally {
        endLoading()
      }
      if (isOver) return
      const isLast = values.tasks.every((one) => one.id === null || one.isUnbound || one.id === id)
      if (isLast) return showToast({ title: '至少保留一个任务' })
      const isDeleted = await askUser({
        title: '确认删除',
        content: `确定要删除任务"${name}"吗？`,
        confirmText: '删除',
        theme: 'error',
        operation: () => removeSceneAction(sceneId, id),
        failed: '删除失败',
      })
      if (!isDeleted) return
      showToast({ title: '移除成功', icon: 'success' })
      void refresh()
    }
    values.tasks = values.tasks.filter((one) => (id === null ? one !== task : one.id !== id))
    // The next task has moved up under a finger that taps twice.
    await new Promise((end) => setTimeout(end, DOUBLE_TAP_MS))
  })

  // ---- The scene ----

  /** What keeps the scene from being saved, in words for the user, and the task in which that is. */
  function whatIsMissing(): { reason: string; task?: SceneTaskRecord } | null {
    if (!values.name.trim()) return { reason: '请输入场景名称' }
    // Tasks that an existing scene has, but that have not come, are safe.
    const isEmpty = !values.tasks.length && (values.id === null || !(isLoading.value || trouble.value))
    if (isEmpty) return { reason: '请至少添加一个任务' }
    const isMissing = (side: SceneTaskRecord['action' | 'condition']) => !side.device || isPlaceholderDevice(side)
    for (const task of values.id === null ? values.tasks : []) {
      if (task.triggerType === 'condition' && isMissing(task.condition)) return { reason: '请为任务选择监测设备', task }
      if (isMissing(task.action)) return { reason: '请为任务选择控制设备', task }
    }
    return null
  }

  const hasSceneTaskChanges = () =>
    values.tasks.length !== tasksBefore.length ||
    values.tasks.some(
      ({ name, description }, i) => name !== tasksBefore[i].name || description !== tasksBefore[i].description,
    )

  const isWaiting = ({ id, isUnbound }: SceneTaskRecord) => id === null || !!isUnbound

  /** Stores what has no id yet, one after the other. True when nothing is left. */
  async function storeNewTasks(): Promise<boolean> {
    const waiting = values.tasks.filter(isWaiting)
    if (!waiting.length) return true
    let created = 0
    let reason = ''
    const endLoading = showLoading(`正在创建 ${waiting.length} 个任务...`)
    for (const task of waiting) {
      try {
        const stored = await storeTask(task, values)
        values.tasks = values.tasks.map((one) => (one === task ? stored : one))
        created++
      } catch (failure) {
        reason = (failure as Error).message
      }
    }
    endLoading()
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
      showToast({ title: missing.reason })
      if (missing.task) openTask(missing.task)
      return false
    }
    const isNew = values.id === null
    const spaceId = host.spaceId() || undefined
    let isOn = false
    const endLoading = showLoading('保存中...')
    try {
      const now = values.id === null ? null : await readAgain(values.id)
      isOn = now?.enabled === 1
      const changes = {
        name: values.name.trim(),
        remark: (now ?? scene)?.remark ?? '',
        icon: values.icon,
        enabled: isOn ? 1 : 0,
        systemSceneId: (isTemplate ? scene.id : now?.systemSceneId) ?? undefined,
        spaceId,
      } as const
      if (values.id === null) values.id = await agreed(createScene(changes), '保存失败')
      else await agreed(updateScene({ ...changes, id: values.id }), '保存失败')
    } catch (failure) {
      return tell(failure)
    } finally {
      endLoading()
    }
    Object.assign(heading, { name: values.name, icon: values.icon })
    showToast({ title: isNew ? '创建成功' : '更新成功', icon: 'success' })
    if (isOn && hasSceneTaskChanges()) {
      const title = '场景已更新，请重启场景使修改生效'
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    const isWhole = await storeNewTasks()
    await refresh()
    const { id, name } = values
    trackEventAsync('保存预设场景', { spaceId, spaceType: host.templateId(), sceneId: id, sceneName: name.trim() })
    if (!isWhole) return false
    whenDone(isOwn ? undefined : id)
    if (!isOwn && !isOn) void scenes.offerToSwitchOn({ id, name })
    return true
  }

  function isChanged(): boolean {
    const { id, name, icon, tasks } = values
    if (id === null) return JSON.stringify(values) !== untouched
    return name !== heading.name || icon !== heading.icon || tasks.some(isWaiting)
  }

  /**
   * The user gives up what is not saved yet. Of a new scene that may be tasks of which the user has read that they are
   * saved. True when the user may go.
   */
  async function cancel(): Promise<boolean> {
    const mayGo = !isChanged() || (await askUser(LEAVE_QUESTION))
    if (mayGo) form.discardDraft()
    return mayGo
  }

  /** The user is on the way out, perhaps by accident: a draft stays when it holds anything of the user's. */
  const leave = async () => (values.id === null && isChanged()) || cancel()

  return { ...form, isLoading, trouble, cancel, leave, load, takeTask, deleteTask }
}
