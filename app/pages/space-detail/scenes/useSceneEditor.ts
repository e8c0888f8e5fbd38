import { onScopeDispose, ref } from 'vue'
import { useForm } from '../../../composables/useForm'
import { LEAVE_QUESTION } from '../../../composables/useLeaveConfirmation'
import { useAutoRetry } from '../../../composables/useAutoRefresh'
import {
  createScene,
  getScene,
  removeActionFromScene,
  updateScene,
  type SceneRecord,
} from '../../../data/devices/scene'
import { replacePlaceholderDevices, isPlaceholderDevice, type SceneTaskRecord } from '../../../data/devices/scene-task'
import { oneAtATime } from '../../../services/one-at-a-time'
import { isGoneError } from '../../../services/reply'
import { trackEventAsync } from '../../../services/tracker'
import { showLoading, showToast, useAskUser } from '../../../shell/overlays'
import { log } from '../../../shell/log'
import { DOUBLE_TAP_MS } from '../../../shell/useAccidentalTapBlocker'
import { loadTasks } from './load-tasks'
import { getReplyDataOrThrow, saveTask } from './save-task'
import type { SmartScenes } from './useSmartScenes'

/** Shows the message of an error as a toast. Returns false, so that callers can return the result. */
function showErrorMessage(error: unknown): false {
  showToast({ title: (error as Error).message })
  return false
}

interface SceneEditorOptions {
  /** The scene or preset to edit, or null for a new scene. */
  scene: SceneRecord | null
  scenes: Pick<SmartScenes, 'space' | 'refresh' | 'askToSwitchSceneOn'>
  /** Closes the editor. If a scene was created, its id is passed. */
  closeEditor: (createdSceneId?: SceneRecord['id']) => void
  /** Opens the editor for a task that is incomplete. */
  openTaskEditor: (task: SceneTaskRecord) => void
}

/**
 * Holds a scene while the user edits it. In an existing scene, each task is saved immediately. In a new scene, the
 * tasks are saved together with the scene. If the user edits a preset (system scene), the result is a new scene.
 */
export function useSceneEditor({ scene, scenes, closeEditor, openTaskEditor }: SceneEditorOptions) {
  const askUser = useAskUser()
  const { space, refresh } = scenes
  const isTemplate = !!scene?.isSystem
  const isOwn = !!scene && !isTemplate
  const getNameAndIcon = (sceneRecord: SceneRecord | null) => ({
    name: sceneRecord?.name ?? '',
    icon: sceneRecord?.icon || 'ri:magic-line',
  })
  const savedNameAndIcon = getNameAndIcon(scene)
  const form = useForm({
    /**
     * The id is null until the scene is saved. It is part of the draft, because the app may be closed after the scene
     * is saved but before all its tasks are.
     */
    initialValues: { id: isOwn ? scene.id : null, ...savedNameAndIcon, tasks: [] as SceneTaskRecord[] },
    draftName: isOwn ? undefined : `scene_${space.getSpaceId()}_${scene?.id ?? 'new'}`,
    send: saveScene,
  })
  const { values } = form

  /** Closes the editor if another phone has deleted the scene. */
  function closeEditorOfDeletedScene(): void {
    form.discardDraft()
    void refresh()
    closeEditor()
  }

  /**
   * Loads the scene again, because another phone may have changed it. Updates the name and the icon unless this user
   * has changed them.
   */
  async function reloadScene(id: SceneRecord['id']): Promise<SceneRecord> {
    const latestScene = await getReplyDataOrThrow(getScene(id), '获取场景详情失败').catch((failure: Error) => {
      if (isGoneError(failure.cause)) closeEditorOfDeletedScene()
      throw failure
    })
    const latestNameAndIcon = getNameAndIcon(latestScene)
    for (const field of ['name', 'icon'] as const) {
      if (values[field] === savedNameAndIcon[field]) values[field] = latestNameAndIcon[field]
    }
    Object.assign(savedNameAndIcon, latestNameAndIcon)
    return latestScene
  }

  // ---- Tasks ----

  const isLoading = ref(false)
  const errorMessage = ref('')
  /** The tasks as they were loaded last. */
  let loadedTasks: readonly SceneTaskRecord[] = []
  /** The scene and its tasks before the user's changes, as JSON. */
  let initialJson = JSON.stringify({ id: isOwn ? scene.id : null, ...savedNameAndIcon, tasks: [] })

  /** Selects devices of this space for the tasks of a preset. A preset contains only placeholders for devices. */
  const assignDevicesToTasks = () =>
    void (values.id === null && replacePlaceholderDevices(values.tasks, space.getSpaceDevices()))

  /** Loads the tasks again and returns them. Keeps unsaved tasks that this user has added. */
  async function reloadTasks(): Promise<SceneTaskRecord[]> {
    const knownIds = values.tasks.filter(({ isUnbound }) => !isUnbound).map(({ id }) => id)
    const { id: sceneId } = values
    const [tasks] = await Promise.all([
      getReplyDataOrThrow(loadTasks(sceneId === null ? scene! : { id: sceneId }), '加载任务失败'),
      sceneId === null ? undefined : reloadScene(sceneId),
    ])
    const allKnownIds = [...knownIds, ...tasks.map(({ id }) => id)]
    values.tasks = [...tasks, ...values.tasks.filter(({ id }) => id === null || !allKnownIds.includes(id))]
    assignDevicesToTasks()
    return tasks
  }

  async function loadSceneTasks(): Promise<void> {
    isLoading.value = true
    try {
      loadedTasks = await reloadTasks()
      initialJson = JSON.stringify({ id: values.id, ...savedNameAndIcon, tasks: loadedTasks })
      errorMessage.value = ''
    } catch (failure) {
      log('warn', 'space-detail/scenes', '加载场景任务失败:', scene!.id, failure)
      errorMessage.value = (failure as Error).message
      if (isGoneError((failure as Error).cause)) showErrorMessage(failure)
    }
    isLoading.value = false
  }
  useAutoRetry(() => ({ errorMessage, isLoading, refresh: loadSceneTasks }))
  // A restored draft already contains the tasks.
  if (scene && !values.tasks.length) void loadSceneTasks()
  else assignDevicesToTasks()

  /**
   * Loads a task again and returns it with this user's changes. Another phone may have changed the rest of it. If
   * another phone has deleted the task, rejects with a message for the user.
   */
  async function mergeChangesIntoLatestTask(
    task: SceneTaskRecord,
    originalTask: SceneTaskRecord | null,
  ): Promise<SceneTaskRecord> {
    const tasks = await reloadTasks()
    if (task.id === null || task.isUnbound) return task
    const latestTask = tasks.find(({ id }) => id === task.id)
    if (!latestTask) {
      // Without an id, the task is created again at the next attempt. Updating the deleted task would have no effect.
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

  /**
   * Adds an edited task to the scene. It replaces the original task, if there is one. In an existing scene, the task is
   * also saved. Resolves to false if that failed.
   */
  async function addOrReplaceTask(task: SceneTaskRecord, originalTask: SceneTaskRecord | null): Promise<boolean> {
    let appliedTask = task
    if (values.id !== null) {
      const endLoading = showLoading('保存中...')
      try {
        appliedTask = await saveTask(await mergeChangesIntoLatestTask(task, originalTask), values)
      } catch (failure) {
        return showErrorMessage(failure)
      } finally {
        endLoading()
      }
      void refresh()
    }
    const index = values.tasks.findIndex(
      (sceneTask) => sceneTask === originalTask || (sceneTask.id !== null && sceneTask.id === appliedTask.id),
    )
    values.tasks.splice(index < 0 ? values.tasks.length : index, 1, appliedTask)
    assignDevicesToTasks()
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
        // A scene must keep at least one task. Another phone may have deleted the others, so load them again first.
        await reloadTasks()
      } catch (failure) {
        return void showErrorMessage(failure)
      } finally {
        endLoading()
      }
      if (isDisposed) return
      const isLast = values.tasks.every(
        (sceneTask) => sceneTask.id === null || sceneTask.isUnbound || sceneTask.id === id,
      )
      if (isLast) return showToast({ title: '至少保留一个任务' })
      const requestTaskRemoval = () => removeActionFromScene(sceneId, id)
      const isDeleted = await askUser({
        title: '确认删除',
        content: `确定要删除任务"${name}"吗？`,
        confirmText: '删除',
        theme: 'error',
        onConfirm: requestTaskRemoval,
        failed: '删除失败',
      })
      if (!isDeleted) return
      showToast({ title: '移除成功', icon: 'success' })
      void refresh()
    }
    values.tasks = values.tasks.filter((sceneTask) => (id === null ? sceneTask !== task : sceneTask.id !== id))
    // The next task has moved to the position of the deleted one. The second tap of a double tap must not delete it.
    await new Promise((resolve) => setTimeout(resolve, DOUBLE_TAP_MS))
  })

  // ---- The scene ----

  /** Finds what the user must still enter before the scene can be saved, and the task in which it is missing. */
  function findMissingInput(): { reason: string; task?: SceneTaskRecord } | null {
    if (!values.name.trim()) return { reason: '请输入场景名称' }
    // The list of an existing scene may be empty because its tasks aren't loaded yet. The backend has them, so the
    // scene can be saved.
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

  const isTaskUnsaved = ({ id, isUnbound }: SceneTaskRecord) => id === null || !!isUnbound

  /** Saves all tasks that aren't saved yet, one after the other. Resolves to true if all have been saved. */
  async function saveNewTasks(): Promise<boolean> {
    const unsavedTasks = values.tasks.filter(isTaskUnsaved)
    if (!unsavedTasks.length) return true
    let savedCount = 0
    let reason = ''
    const endLoading = showLoading(`正在创建 ${unsavedTasks.length} 个任务...`)
    for (const task of unsavedTasks) {
      try {
        const savedTask = await saveTask(task, values)
        values.tasks = values.tasks.map((sceneTask) => (sceneTask === task ? savedTask : sceneTask))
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

  /** Saves the scene and its new tasks. Resolves to false if some could not be saved. The user can then try again. */
  async function saveScene(): Promise<boolean> {
    const problem = findMissingInput()
    if (problem) {
      showToast({ title: problem.reason })
      if (problem.task) openTaskEditor(problem.task)
      return false
    }
    const isNew = values.id === null
    const spaceId = space.getSpaceId() || undefined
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
      if (values.id === null) values.id = await getReplyDataOrThrow(createScene(changes), '保存失败')
      else await getReplyDataOrThrow(updateScene({ ...changes, id: values.id }), '保存失败')
    } catch (failure) {
      return showErrorMessage(failure)
    } finally {
      endLoading()
    }
    Object.assign(savedNameAndIcon, { name: values.name, icon: values.icon })
    showToast({ title: isNew ? '创建成功' : '更新成功', icon: 'success' })
    if (isOn && hasSceneTaskChanges()) {
      const title = '场景已更新，请重启场景使修改生效'
      showToast({ title, type: 'warning', centered: true, duration: 3000 })
    }
    const areAllTasksSaved = await saveNewTasks()
    await refresh()
    const { id, name } = values
    trackEventAsync('保存预设场景', {
      spaceId,
      spaceType: space.getSpaceTemplateId(),
      sceneId: id,
      sceneName: name.trim(),
    })
    if (!areAllTasksSaved) return false
    closeEditor(isOwn ? undefined : id)
    if (!isOwn && !isOn) void scenes.askToSwitchSceneOn({ id, name })
    return true
  }

  function hasChanges(): boolean {
    const { id, name, icon, tasks } = values
    if (id === null) return JSON.stringify(values) !== initialJson
    return name !== savedNameAndIcon.name || icon !== savedNameAndIcon.icon || tasks.some(isTaskUnsaved)
  }

  /**
   * Asks the user whether to discard unsaved changes, and removes the draft. Unsaved changes include tasks that the
   * user has added to a new scene. Resolves to true if the editor may close.
   */
  async function askToDiscardChanges(): Promise<boolean> {
    const mayLeave = !hasChanges() || (await askUser(LEAVE_QUESTION))
    if (mayLeave) form.discardDraft()
    return mayLeave
  }

  /**
   * Call this when the user leaves the editor without a button, perhaps by accident. Keeps the draft of a new scene.
   * Asks before other changes are discarded. Resolves to true if the editor may close.
   */
  const keepDraftOrAskToDiscard = async () => (values.id === null && hasChanges()) || askToDiscardChanges()

  return {
    ...form,
    isLoading,
    errorMessage,
    askToDiscardChanges,
    keepDraftOrAskToDiscard,
    loadSceneTasks,
    addOrReplaceTask,
    deleteTask,
  }
}
