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
import { requireReplyData, saveTask } from './store-task'
import type { SmartScenes } from './useSmartScenes'

/** Says why something was not done. */
function showErrorMessage(error: unknown): false {
  showToast({ title: (error as Error).message })
  return false
}

interface SceneEditorOptions {
  /** Null for a new one. */
  scene: SceneRecord | null
  scenes: Pick<SmartScenes, 'host' | 'refresh' | 'offerToSwitchOn'>
  /** There is nothing left to edit; with the id of a scene that was made. */
  onDone: (made?: SceneRecord['id']) => void
  /** Something is missing in a task. */
  openTask: (task: SceneTaskRecord) => void
}

/**
 * One scene while the user puts it together. Tasks of a scene that exists are stored at once, those of a new one with
 * the scene. A system scene is where a new one starts from.
 */
export function useSceneEditor({ scene, scenes, onDone, openTask }: SceneEditorOptions) {
  const askUser = useAskUser()
  const { host, refresh } = scenes
  const isTemplate = !!scene?.isSystem
  const isOwn = !!scene && !isTemplate
  const getHeading = (sceneRecord: SceneRecord | null) => ({
    name: sceneRecord?.name ?? '',
    icon: sceneRecord?.icon || 'ri:magic-line',
  })
  const savedHeading = getHeading(scene)
  const form = useForm({
    /** The id is null until the scene exists. The draft keeps it: the app may end before all tasks are stored. */
    initialValues: { id: isOwn ? scene.id : null, ...savedHeading, tasks: [] as SceneTaskRecord[] },
    draftName: isOwn ? undefined : `scene_${host.getSpaceId()}_${scene?.id ?? 'new'}`,
    send: saveScene,
  })
  const { values } = form

  function closeDeletedScene(): void {
    form.discardDraft()
    void refresh()
    onDone()
  }

  /** Another phone may have changed the scene since: what this user has not touched follows. */
  async function reloadScene(id: SceneRecord['id']): Promise<SceneRecord> {
    const latestScene = await requireReplyData(getScene(id), '获取场景详情失败').catch((failure: Error) => {
      // Another phone has deleted it.
      if (isGoneError(failure.cause)) closeDeletedScene()
      throw failure
    })
    const latestHeading = getHeading(latestScene)
    for (const field of ['name', 'icon'] as const) {
      if (values[field] === savedHeading[field]) values[field] = latestHeading[field]
    }
    Object.assign(savedHeading, latestHeading)
    return latestScene
  }

  // ---- Tasks ----

  const isLoading = ref(false)
  const errorMessage = ref('')
  let loadedTasks: readonly SceneTaskRecord[] = []
  /** The scene with its tasks as they came. */
  let initialJson = JSON.stringify({ id: isOwn ? scene.id : null, ...savedHeading, tasks: [] })

  /** A system scene does not say for which devices of the space it is. */
  const assignDevices = () => void (values.id === null && replacePlaceholderDevices(values.tasks, host.getDevices()))

  /** The tasks as they are now, with those that this user has added meanwhile. */
  async function reloadTasks(): Promise<SceneTaskRecord[]> {
    const knownIds = values.tasks.filter(({ isUnbound }) => !isUnbound).map(({ id }) => id)
    const { id: sceneId } = values
    const [tasks] = await Promise.all([
      requireReplyData(loadTasks(sceneId === null ? scene! : { id: sceneId }), '加载任务失败'),
      sceneId === null ? undefined : reloadScene(sceneId),
    ])
    const allKnownIds = [...knownIds, ...tasks.map(({ id }) => id)]
    values.tasks = [...tasks, ...values.tasks.filter(({ id }) => id === null || !allKnownIds.includes(id))]
    assignDevices()
    return tasks
  }

  async function loadTasksOrError(): Promise<void> {
    isLoading.value = true
    try {
      loadedTasks = await reloadTasks()
      initialJson = JSON.stringify({ id: values.id, ...savedHeading, tasks: loadedTasks })
      errorMessage.value = ''
    } catch (failure) {
      log('warn', 'space-detail/scenes', '加载场景任务失败:', scene!.id, failure)
      errorMessage.value = (failure as Error).message
      if (isGoneError((failure as Error).cause)) showErrorMessage(failure)
    }
    isLoading.value = false
  }
  useAutoRetry(() => ({ errorMessage, isLoading, refresh: loadTasksOrError }))
  // A draft has its tasks with it.
  if (scene && !values.tasks.length) void loadTasksOrError()
  else assignDevices()

  /** The task, with what this user has left alone as another phone may have made it since. */
  async function mergeWithLatest(
    task: SceneTaskRecord,
    originalTask: SceneTaskRecord | null,
  ): Promise<SceneTaskRecord> {
    const tasks = await reloadTasks()
    if (task.id === null || task.isUnbound) return task
    const latestTask = tasks.find(({ id }) => id === task.id)
    if (!latestTask) {
      // What is stored for it now would never run.
      task.id = null
      throw new Error('这个任务已被删除，再点一次保存会重新添加')
    }
    const { name, stored } = task
    return {
      ...task,
      name: name === originalTask?.name ? latestTask.name : name,
      stored: stored && { ...stored, rule: latestTask.stored?.rule ?? stored.rule },
    }
  }

  /** Takes a task from its editor, in place of what it was before or as a new one. True once it is safe. */
  async function applyTask(task: SceneTaskRecord, originalTask: SceneTaskRecord | null): Promise<boolean> {
    let appliedTask = task
    if (values.id !== null) {
      const endLoading = showLoading('保存中...')
      try {
        appliedTask = await saveTask(await mergeWithLatest(task, originalTask), values)
      } catch (failure) {
        return showErrorMessage(failure)
      } finally {
        endLoading()
      }
      void refresh()
    }
    const index = values.tasks.findIndex(
      (one) => one === originalTask || (one.id !== null && one.id === appliedTask.id),
    )
    values.tasks.splice(index < 0 ? values.tasks.length : index, 1, appliedTask)
    assignDevices()
    showToast({ title: '保存成功', icon: 'success' })
    return true
  }

  let isDisposed = false
  onScopeDispose(() => (isDisposed = true))
  const { run: deleteTask } = oneAtATime(async (task: SceneTaskRecord): Promise<void> => {
    const { id, name } = task
    const { id: sceneId } = values
    if (isTemplate && sceneId === null) return showToast({ title: '该场景为预设场景，请保存后删除' })
    if (id !== null && sceneId !== null) {
      const endLoading = showLoading('加载中...')
      try {
        // Another phone may have taken the others away.
        await reloadTasks()
      } catch (failure) {
        return void showErrorMessage(failure)
      } finally {
        endLoading()
      }
      if (isDisposed) return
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
  function findProblem(): { reason: string; task?: SceneTaskRecord } | null {
    if (!values.name.trim()) return { reason: '请输入场景名称' }
    // Tasks that an existing scene has, but that have not come, are safe.
    const isEmpty = !values.tasks.length && (values.id === null || !(isLoading.value || errorMessage.value))
    if (isEmpty) return { reason: '请至少添加一个任务' }
    const hasNoDevice = (taskDevice: SceneTaskRecord['action' | 'condition']) =>
      !taskDevice.device || isPlaceholderDevice(taskDevice)
    for (const task of values.id === null ? values.tasks : []) {
      if (task.triggerType === 'condition' && hasNoDevice(task.condition))
        return { reason: '请为任务选择监测设备', task }
      if (hasNoDevice(task.action)) return { reason: '请为任务选择控制设备', task }
    }
    return null
  }

  const hasSceneTaskChanges = () =>
    values.tasks.length !== loadedTasks.length ||
    values.tasks.some(
      ({ name, description }, i) => name !== loadedTasks[i].name || description !== loadedTasks[i].description,
    )

  const isUnsaved = ({ id, isUnbound }: SceneTaskRecord) => id === null || !!isUnbound

  /** Stores what has no id yet, one after the other. True when nothing is left. */
  async function saveNewTasks(): Promise<boolean> {
    const unsavedTasks = values.tasks.filter(isUnsaved)
    if (!unsavedTasks.length) return true
    let savedCount = 0
    let reason = ''
    const endLoading = showLoading(`正在创建 ${unsavedTasks.length} 个任务...`)
    for (const task of unsavedTasks) {
      try {
        const savedTask = await saveTask(task, values)
        values.tasks = values.tasks.map((one) => (one === task ? savedTask : one))
        savedCount++
      } catch (failure) {
        reason = (failure as Error).message
      }
    }
    endLoading()
    const failedCount = unsavedTasks.length - savedCount
    if (!failedCount) showToast({ title: `成功创建 ${savedCount} 个任务`, icon: 'success' })
    else {
      const title = `创建完成：成功 ${savedCount} 个，失败 ${failedCount} 个。${reason}`
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    return !failedCount
  }

  /** True when all of it is stored; if not, what is missing stays in the editor for another try. */
  async function saveScene(): Promise<boolean> {
    const problem = findProblem()
    if (problem) {
      showToast({ title: problem.reason })
      if (problem.task) openTask(problem.task)
      return false
    }
    const isNew = values.id === null
    const spaceId = host.getSpaceId() || undefined
    let isOn = false
    const endLoading = showLoading('保存中...')
    try {
      const latestScene = values.id === null ? null : await reloadScene(values.id)
      isOn = latestScene?.enabled === 1
      const changes = {
        name: values.name.trim(),
        remark: (latestScene ?? scene)?.remark ?? '',
        icon: values.icon,
        enabled: isOn ? 1 : 0,
        systemSceneId: (isTemplate ? scene.id : latestScene?.systemSceneId) ?? undefined,
        spaceId,
      } as const
      if (values.id === null) values.id = await requireReplyData(createScene(changes), '保存失败')
      else await requireReplyData(updateScene({ ...changes, id: values.id }), '保存失败')
    } catch (failure) {
      return showErrorMessage(failure)
    } finally {
      endLoading()
    }
    Object.assign(savedHeading, { name: values.name, icon: values.icon })
    showToast({ title: isNew ? '创建成功' : '更新成功', icon: 'success' })
    if (isOn && hasSceneTaskChanges()) {
      const title = '场景已更新，请重启场景使修改生效'
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    const areAllTasksSaved = await saveNewTasks()
    await refresh()
    const { id, name } = values
    trackEventAsync('保存预设场景', { spaceId, spaceType: host.getTemplateId(), sceneId: id, sceneName: name.trim() })
    if (!areAllTasksSaved) return false
    onDone(isOwn ? undefined : id)
    if (!isOwn && !isOn) void scenes.askToSwitchOn({ id, name })
    return true
  }

  function hasChanges(): boolean {
    const { id, name, icon, tasks } = values
    if (id === null) return JSON.stringify(values) !== initialJson
    return name !== savedHeading.name || icon !== savedHeading.icon || tasks.some(isUnsaved)
  }

  /**
   * The user gives up what is not saved yet. Of a new scene that may be tasks of which the user has read that they are
   * saved. True when the user may go.
   */
  async function discardChanges(): Promise<boolean> {
    const mayLeave = !hasChanges() || (await askUser(LEAVE_QUESTION))
    if (mayLeave) form.discardDraft()
    return mayLeave
  }

  /** The user is on the way out, perhaps by accident: a draft stays when it holds anything of the user's. */
  const keepDraftOrDiscard = async () => (values.id === null && hasChanges()) || discardChanges()

  return {
    ...form,
    isLoading,
    errorMessage,
    discardChanges,
    keepDraftOrDiscard,
    loadTasksOrError,
    applyTask,
    deleteTask,
  }
}
