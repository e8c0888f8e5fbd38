import { computed, ref, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import { useFileAdding } from '../../composables/useFileAdding'
import { useForm } from '../../composables/useForm'
import { useLeaveConfirmation } from '../../composables/useLeaveConfirmation'
import { useRecord } from '../../composables/useRecord'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import {
  getGrowthRecord,
  listBehaviorTypes,
  saveGrowthRecord,
  type BehaviorType,
  type SentMetricValue,
} from '../../data/pets/growth'
import {
  areMetricsComplete,
  serialiseMetric,
  createGrowthMetrics,
  type GrowthMetric,
} from '../../data/pets/growth-fields'
import { parseUrls } from '../../data/general/parse-urls'
import { formatTime } from '../../data/general/time-labels'
import { getErrorMessage } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { trackEventAsync } from '../../services/tracker'
import { getUploadedUrl, findCurrentPaths, uploadFileOnce } from '../../services/uploaded-files'
import { showLoading, showToast } from '../../shell/overlays'
import { findCurrentFilePath } from '../../shell/files'
import { isConnected } from '../../shell/network'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import {
  createEmptyRecord,
  shouldSavePhotosAndVideos,
  hasContent,
  hasRecordChanges,
  upgradeDraft,
  MINUTE_FORMAT,
  toComparableFields,
  mergeNewestRecord,
} from './record-values'

/**
 * The latest request that changes a growth record, by the id of the record. It may still be running when the user opens
 * the form again. The next request then waits until it is finished, because it must contain both changes.
 */
const runningChanges = new Map<string, Promise<unknown>>()

/** The form for a new growth record, or for an existing one if the page was opened with its id. */
export function useRecordForm() {
  const page = usePage()!
  const { petId = '', categoryId = '', recordId = '' } = page.query

  const types = useRecord(() => listBehaviorTypes(categoryId), {
    cache: createResponseCache(`growth_types_${categoryId}`),
  })
  const record = useRecord(() => getGrowthRecord(recordId))

  const closeForm = () => closePage(page, 200)
  const { values, isBusy, submit, discardDraftUnlessSending } = useForm({
    initialValues: createEmptyRecord(),
    send: saveRecord,
    onSent: closeForm,
    draftName: recordId ? `growth_change_${recordId}` : `growth_record_${petId}`,
    hasContent: recordId ? hasRecordChanges : hasContent,
  })
  upgradeDraft(values)
  const files = useFileAdding()
  const getFilePaths = () => [...values.photos, ...values.videos.map(({ url }) => url)]
  /** Updates the paths of photos and videos in a draft if the files have moved. Removes lost files from the draft. */
  async function updateMovedFilePaths() {
    const getCurrentPath = await findCurrentPaths(getFilePaths())
    values.photos = values.photos.map(getCurrentPath).filter(Boolean)
    for (const video of values.videos) video.url = getCurrentPath(video.url)
    values.videos = values.videos.filter(({ url }) => url)
    // If the preview picture of a video is lost, `MediaTile` shows the first frame of the video.
    for (const video of values.videos) video.thumbUrl = await findCurrentFilePath(video.thumbUrl)
  }
  void updateMovedFilePaths()

  const formatCurrentTime = () => formatTime(new Date(), MINUTE_FORMAT)
  const currentTime = ref(formatCurrentTime())
  // Updates the time, because the page can stay open overnight.
  useIntervalWhileShown(1000, () => (currentTime.value = formatCurrentTime()))
  const moment = computed(() => values.moment || currentTime.value)
  const getRecordDate = () => moment.value.slice(0, 10)
  const getRecordTime = () => moment.value.slice(11)
  const changeRecordDate = (newDate: string) => void (values.moment = `${newDate} ${getRecordTime()}`)
  const changeRecordTime = (newTime: string) => void (values.moment = `${getRecordDate()} ${newTime}`)

  /**
   * The values that the user has entered for each type of record. They are shown again when the user returns to a type.
   */
  const metricsByType = new Map<string, GrowthMetric[]>()
  function selectType({ code, name, metrics }: BehaviorType) {
    metricsByType.set(values.code, values.metrics)
    Object.assign(values, { code, name, metrics: metricsByType.get(code) ?? createGrowthMetrics(metrics) })
  }

  watch(
    [record.data, types.data],
    ([storedRecord, loadedTypes]) =>
      storedRecord && loadedTypes && mergeNewestRecord(values, storedRecord, loadedTypes.list),
  )
  // The draft of a new record is kept when the user leaves.
  const { leave } = useLeaveConfirmation(
    () => !isBusy.value && (hasRecordChanges(values) || (!!recordId && files.pendingCount.value > 0)),
    recordId ? discardDraftUnlessSending : undefined,
  )

  const DEFAULT_ERROR = '提交失败，内容已存在手机上'

  async function uploadFiles(): Promise<boolean> {
    const newPaths = shouldSavePhotosAndVideos(values) ? getFilePaths().filter((path) => !getUploadedUrl(path)) : []
    if (!newPaths.length) return true
    const endLoading = showLoading('上传文件中...')
    try {
      for (const path of newPaths) await uploadFileOnce(path, 'pet-growth')
      return true
    } catch (error) {
      showToast({ title: getErrorMessage(error, DEFAULT_ERROR), duration: 2000 })
      return false
    } finally {
      endLoading()
    }
  }

  /** Returns the record in the form that the backend expects. */
  function buildRecord() {
    const { code, name, metrics } = values
    const { photos, videos } = shouldSavePhotosAndVideos(values) ? values : createEmptyRecord()
    const metricDataList = metrics.flatMap((metric): SentMetricValue[] => {
      const stringValue = serialiseMetric(metric)
      const { metricCode, metricName, unit, dataType } = metric
      if (stringValue === null) return []
      return [{ metricCode, metricName, stringValue, unit, dataType: dataType!, typeCode: code, typeName: name }]
    })
    return {
      ...(recordId && { id: Number(recordId) }),
      petId,
      eventTypeCode: code,
      eventTypeName: name,
      occurredAt: `${moment.value}:00`,
      photoUrls: photos.map(getUploadedUrl),
      videoUrls: videos.map(({ url }) => getUploadedUrl(url)),
      metricDataList,
    }
  }

  /**
   * Saves the changes to an existing record. Another phone may have changed it in the meantime, so the changes are
   * merged into its newest version.
   */
  async function mergeChangesAndSaveRecord() {
    const newestRecord = requireData(await getGrowthRecord(recordId))
    mergeNewestRecord(values, newestRecord, types.data.value!.list)
    const [photoUrlsBefore, videoUrlsBefore] = [parseUrls(newestRecord.photoUrls), parseUrls(newestRecord.videoUrls)]
    return saveGrowthRecord({ ...buildRecord(), photoUrlsBefore, videoUrlsBefore })
  }
  /** Saves the changes as soon as the previous change to the same record is finished. */
  function queueRecordUpdate() {
    const previousChange = runningChanges.get(recordId) ?? Promise.resolve()
    const thisChange = previousChange.then(mergeChangesAndSaveRecord, mergeChangesAndSaveRecord)
    runningChanges.set(recordId, thisChange)
    return thisChange
  }
  const sendRecord = () => (recordId ? queueRecordUpdate() : saveGrowthRecord(buildRecord()))

  /** Uploads the files and saves the record. Returns whether the form can be closed and its draft removed. */
  async function saveRecord(): Promise<boolean> {
    if (!petId) {
      showToast({ title: '缺少宠物ID' })
      return false
    }
    // Stores the current time, because the record may be sent later.
    values.moment ||= formatCurrentTime()
    await files.waitForFiles()
    if (!isConnected()) {
      showToast({ title: '没有网络，内容已存在手机上，联网后再提交' })
      return false
    }
    if (!(await uploadFiles())) return false
    const refused = recordId ? '更新失败' : '添加失败'
    const texts = { loading: '提交中...', failed: DEFAULT_ERROR, refused }
    if (!(await sendOrShowError(sendRecord, texts))) return false
    if (recordId) values.known = toComparableFields(values)
    trackEventAsync('添加成长记录', { pet_id: petId, categoryId, eventName: values.name })
    showToast({ title: recordId ? '更新成功' : '添加成功', icon: 'success' })
    if (shouldSavePhotosAndVideos(values) || !getFilePaths().length) return true
    // Records of a weight have no photos, but the user has added some before selecting this type. They stay in the
    // draft for the next record.
    await closeForm()
    const { photos, videos } = values
    Object.assign(values, createEmptyRecord(), { photos, videos })
    return false
  }

  return {
    isEditing: !!recordId,
    types,
    record,
    values,
    date: computed({ get: getRecordDate, set: changeRecordDate }),
    time: computed({ get: getRecordTime, set: changeRecordTime }),
    files,
    isBusy,
    submit,
    selectType,
    leave,
    isComplete: computed(() => areMetricsComplete(values.metrics)),
  }
}
export type RecordForm = ReturnType<typeof useRecordForm>
