import { computed, ref, watch } from 'vue'
import { sendOrShowError } from '../../composables/send-or-show-error'
import { requireData } from '../../composables/latest-loader'
import { useFileAdding } from '../../composables/useFileAdding'
import { useForm } from '../../composables/useForm'
import { useLeaveQuestion } from '../../composables/useLeaveQuestion'
import { useRecord } from '../../composables/useRecord'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import {
  getGrowthRecord,
  listBehaviorTypes,
  saveGrowthRecord,
  urlsIn,
  type BehaviorType,
  type SentMetricValue,
} from '../../data/pets/growth'
import { areMetricsComplete, serialiseMetric, prepareMetrics, type GrowthMetric } from '../../data/pets/growth-fields'
import { formatTime } from '../../data/general/time-labels'
import { getErrorMessage } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { trackEventAsync } from '../../services/tracker'
import { getUploadedUrl, findMovedFiles, uploadFileOnce } from '../../services/uploaded-files'
import { showLoading, showToast } from '../../shell/overlays'
import { findCurrentPath } from '../../shell/files'
import { isConnected } from '../../shell/network'
import { usePage } from '../../shell/page'
import { closePage } from '../../shell/page-stack'
import { emptyRecord, hasMedia, isBegun, isChanged, renewDraft, MINUTES, partsOf, takeOver } from './record-values'

/** Of each record the last change, perhaps from a form that has been left: the next one goes over what comes of it. */
const changing = new Map<string, Promise<unknown>>()

/** A growth record that is being written, or changed where the page was given one. */
export function useRecordForm() {
  const page = usePage()!
  const { petId = '', categoryId = '', recordId = '' } = page.query

  const types = useRecord(() => listBehaviorTypes(categoryId), {
    cache: createResponseCache(`growth_types_${categoryId}`),
  })
  const record = useRecord(() => getGrowthRecord(recordId))

  const {
    values,
    isBusy,
    submit,
    discardDraftUnlessSending: giveUp,
  } = useForm({
    initialValues: emptyRecord(),
    send: save,
    onSent: () => closePage(page, 200),
    draftName: recordId ? `growth_change_${recordId}` : `growth_record_${petId}`,
    hasContent: recordId ? isChanged : isBegun,
  })
  renewDraft(values)
  const files = useFileAdding()
  const paths = () => [...values.photos, ...values.videos.map(({ url }) => url)]
  async function takeUp() {
    const pathNow = await findMovedFiles(paths())
    values.photos = values.photos.map(pathNow).filter(Boolean)
    for (const video of values.videos) video.url = pathNow(video.url)
    values.videos = values.videos.filter(({ url }) => url)
    // Where it is lost, the player finds another.
    for (const video of values.videos) video.thumbUrl = await findCurrentPath(video.thumbUrl)
  }
  void takeUp()

  const readClock = () => formatTime(new Date(), MINUTES)
  const now = ref(readClock())
  // The page may have been left open overnight.
  useIntervalWhileShown(1000, () => (now.value = readClock()))
  const moment = computed(() => values.moment || now.value)
  const date = computed({
    get: () => moment.value.slice(0, 10),
    set: (date) => (values.moment = `${date} ${time.value}`),
  })
  const time = computed({
    get: () => moment.value.slice(11),
    set: (time) => (values.moment = `${date.value} ${time}`),
  })

  /** What was typed for each kind, for whoever goes back and forth between them. */
  const filled = new Map<string, GrowthMetric[]>()
  function choose({ code, name, metrics }: BehaviorType) {
    filled.set(values.code, values.metrics)
    Object.assign(values, { code, name, metrics: filled.get(code) ?? prepareMetrics(metrics) })
  }

  watch([record.data, types.data], ([told, listed]) => told && listed && takeOver(values, told, listed.list))
  // A new record stays as a draft.
  const { leave } = useLeaveQuestion(
    () => !isBusy.value && (isChanged(values) || (!!recordId && files.pendingCount.value > 0)),
    recordId ? giveUp : undefined,
  )

  const failed = '提交失败，内容已存在手机上'

  async function sendFiles(): Promise<boolean> {
    const missing = hasMedia(values) ? paths().filter((path) => !getUploadedUrl(path)) : []
    if (!missing.length) return true
    const endLoading = showLoading('上传文件中...')
    try {
      for (const path of missing) await uploadFileOnce(path, 'pet-growth')
      return true
    } catch (failure) {
      showToast({ title: getErrorMessage(failure, failed), duration: 2000 })
      return false
    } finally {
      endLoading()
    }
  }

  function content() {
    const { code, name, metrics } = values
    const { photos, videos } = hasMedia(values) ? values : emptyRecord()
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

  /** Another phone may have changed the record since: only what this user has changed goes over it. */
  async function saveOverNewest() {
    const newest = requireData(await getGrowthRecord(recordId))
    takeOver(values, newest, types.data.value!.list)
    const [photoUrlsBefore, videoUrlsBefore] = [urlsIn(newest.photoUrls), urlsIn(newest.videoUrls)]
    return saveGrowthRecord({ ...content(), photoUrlsBefore, videoUrlsBefore })
  }
  function change() {
    const before = changing.get(recordId) ?? Promise.resolve()
    const saved = before.then(saveOverNewest, saveOverNewest)
    changing.set(recordId, saved)
    return saved
  }
  const send = () => (recordId ? change() : saveGrowthRecord(content()))

  async function save(): Promise<boolean> {
    if (!petId) {
      showToast({ title: '缺少宠物ID' })
      return false
    }
    // Sent later, it still happened now.
    values.moment ||= readClock()
    await files.waitForFiles()
    if (!isConnected()) {
      showToast({ title: '没有网络，内容已存在手机上，联网后再提交' })
      return false
    }
    if (!(await sendFiles())) return false
    const refused = recordId ? '更新失败' : '添加失败'
    const texts = { loading: '提交中...', failed, refused }
    if (!(await sendOrShowError(send, texts))) return false
    if (recordId) values.known = partsOf(values)
    trackEventAsync('添加成长记录', { pet_id: petId, categoryId, eventName: values.name })
    showToast({ title: recordId ? '更新成功' : '添加成功', icon: 'success' })
    if (hasMedia(values) || !paths().length) return true
    // Pictures that were chosen for another kind wait for the next record.
    await closePage(page, 200)
    const { photos, videos } = values
    Object.assign(values, emptyRecord(), { photos, videos })
    return false
  }

  return {
    isChange: !!recordId,
    types,
    record,
    values,
    date,
    time,
    files,
    isBusy,
    submit,
    choose,
    leave,
    isComplete: computed(() => areMetricsComplete(values.metrics)),
  }
}
export type RecordForm = ReturnType<typeof useRecordForm>
