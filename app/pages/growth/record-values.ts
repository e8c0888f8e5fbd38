import { findRecordTime, type BehaviorType, type GrowthRecord } from '../../data/pets/growth'
import { serialiseMetric, createGrowthMetrics, fillMetrics, type GrowthMetric } from '../../data/pets/growth-fields'
import { parseUrls } from '../../data/general/parse-urls'
import { formatTime } from '../../data/general/time-labels'
import { getUploadedUrl } from '../../services/uploaded-files'

export interface RecordVideo {
  url: string
  thumbUrl: string
  /** Duration in seconds, or 0 if it is unknown. */
  duration: number
}

/** The values in the form for a growth record. Stored on the phone as a draft. */
export interface RecordValues {
  /** `code` and `name` are the type of the record, such as feeding. `metrics` are the fields of this type. */
  code: string
  name: string
  metrics: GrowthMetric[]
  /** When the recorded event happened, in the form `MINUTE_FORMAT`. Empty until the user changes the current time. */
  moment: string
  photos: string[]
  videos: RecordVideo[]
  /** The fields of an existing record as the backend has last returned them. Null before that, and for a new record. */
  known: ComparableFields | null
}
/** The values of all fields as texts, so that two versions of a record can be compared. */
type ComparableFields = Record<string, string>

export const MINUTE_FORMAT = 'YYYY-MM-DD HH:mm'

export const createEmptyRecord = (): RecordValues => ({
  code: '',
  name: '',
  metrics: [],
  moment: '',
  photos: [],
  videos: [],
  known: null,
})

/** Returns the key of a metric in `ComparableFields`. */
const getMetricFieldName = ({ metricCode }: GrowthMetric) => `metric ${metricCode}`
const getVideoUrl = ({ url }: RecordVideo) => url
export const toComparableFields = ({ moment, photos, videos, metrics }: RecordValues): ComparableFields => ({
  moment,
  photos: photos.join(),
  video: videos.map(getVideoUrl).join(),
  ...Object.fromEntries(metrics.map((metric) => [getMetricFieldName(metric), `${serialiseMetric(metric) ?? ''}`])),
})

/** Whether a new record contains anything worth storing as a draft. The type and the time alone don't count. */
export const hasContent = ({ metrics, photos, videos }: RecordValues): boolean =>
  !!(photos.length || videos.length || metrics.some((metric) => serialiseMetric(metric)))

/**
 * Converts a draft from an earlier version of the app. It has a separate `date` and `time`, which are set even if the
 * user has not entered anything, and only one `video`.
 */
export function upgradeDraft(
  record: RecordValues & { date?: string; time?: string; video?: RecordVideo | null },
): void {
  const { date, time, video } = record
  if (video) record.videos = [video]
  if (date && hasContent(record)) record.moment ||= `${date} ${time}`
  delete record.date
  delete record.time
  delete record.video
}

/**
 * Whether photos and videos are saved with the record. A new record of a weight has none, even if the user added some
 * before selecting that type.
 */
export const shouldSavePhotosAndVideos = (record: RecordValues): boolean => record.code !== 'weight' || !!record.known

const isFieldChanged = (record: RecordValues, field: string) =>
  !!record.known && toComparableFields(record)[field] !== record.known[field]
export const hasRecordChanges = (record: RecordValues): boolean =>
  Object.keys(toComparableFields(record)).some((field) => isFieldChanged(record, field))

/** Returns the URL at which the backend stores the preview picture of a video. */
const buildPosterUrl = (url: string) => {
  const poster = url.replace(/\.(mp4|mov|avi|wmv|flv|mkv)$/i, '.jpg')
  return poster === url ? `${url}_thumb.jpg` : poster
}

/** Converts a record from the backend into the values of the form. */
function toRecordValues(storedRecord: GrowthRecord, types: BehaviorType[]): RecordValues {
  const { code, name, metrics } = types.find((type) => type.code === storedRecord.eventTypeCode) ?? {
    code: storedRecord.eventTypeCode,
    name: storedRecord.eventTypeName,
  }
  const record = {
    ...createEmptyRecord(),
    code,
    name,
    metrics: createGrowthMetrics(metrics),
    moment: formatTime(findRecordTime(storedRecord), MINUTE_FORMAT),
    photos: parseUrls(storedRecord.photoUrls),
    videos: parseUrls(storedRecord.videoUrls).map((url) => ({ url, thumbUrl: buildPosterUrl(url), duration: 0 })),
  }
  fillMetrics(record.metrics, storedRecord.metricDataList)
  return record
}

/**
 * Merges the user's changes into the newest version of a list: adds the items that the user has added, and leaves out
 * those that the user has removed. `knownUrls` are the URLs in the list before the user's changes, separated by commas.
 */
function mergeListChanges<Item>(
  newestList: Item[],
  editedList: Item[],
  getUrl: (item: Item) => string,
  knownUrls = '',
): Item[] {
  const previousUrls = knownUrls.split(',')
  const [newestUrls, editedUrls] = [newestList.map(getUrl), editedList.map(getUrl)]
  return [
    ...newestList.filter((item) => editedUrls.includes(getUrl(item)) || !previousUrls.includes(getUrl(item))),
    ...editedList.filter(
      (item) => !previousUrls.includes(getUrl(item)) && !newestUrls.includes(getUploadedUrl(getUrl(item))),
    ),
  ]
}

/**
 * Updates the form with the newest record from the backend. Fields that the user has changed keep the user's values.
 */
export function mergeNewestRecord(formValues: RecordValues, newestRecord: GrowthRecord, types: BehaviorType[]): void {
  const newestValues = toRecordValues(newestRecord, types)
  const changedMetrics = formValues.metrics.filter((metric) => isFieldChanged(formValues, getMetricFieldName(metric)))
  const { moment, photos, videos, known } = formValues
  Object.assign(formValues, newestValues, {
    known: toComparableFields(newestValues),
    photos: mergeListChanges(newestValues.photos, photos, String, known?.photos),
    videos: mergeListChanges(newestValues.videos, videos, getVideoUrl, known?.video),
    metrics: newestValues.metrics.map(
      (metric) =>
        changedMetrics.find((changed) => getMetricFieldName(changed) === getMetricFieldName(metric)) ?? metric,
    ),
    ...(isFieldChanged(formValues, 'moment') && { moment }),
  })
}
