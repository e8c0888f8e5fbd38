import { findRecordTime, urlsIn, type BehaviorType, type GrowthRecord } from '../../data/pets/growth'
import { serialiseMetric, prepareMetrics, fillMetrics, type GrowthMetric } from '../../data/pets/growth-fields'
import { formatTime } from '../../data/general/time-labels'
import { getUploadedUrl } from '../../services/uploaded-files'

export interface RecordVideo {
  url: string
  thumbUrl: string
  /** Seconds; 0 when nobody knows. */
  duration: number
}

/** A growth record in its form. */
export interface RecordValues {
  /** The kind of record, and what it asks for. */
  code: string
  name: string
  metrics: GrowthMetric[]
  /** When it happened, as `MINUTES`; empty as long as the user leaves it at "now". */
  moment: string
  photos: string[]
  videos: RecordVideo[]
  /** The parts of a record that is being changed, as the backend last told of them; null before it has. */
  known: Parts | null
}
/** What can be changed, as texts that can be compared. */
type Parts = Record<string, string>

export const MINUTES = 'YYYY-MM-DD HH:mm'

export const emptyRecord = (): RecordValues => ({
  code: '',
  name: '',
  metrics: [],
  moment: '',
  photos: [],
  videos: [],
  known: null,
})

const nameOf = ({ metricCode }: GrowthMetric) => `metric ${metricCode}`
const urlOf = ({ url }: RecordVideo) => url
export const partsOf = ({ moment, photos, videos, metrics }: RecordValues): Parts => ({
  moment,
  photos: photos.join(),
  video: videos.map(urlOf).join(),
  ...Object.fromEntries(metrics.map((metric) => [nameOf(metric), `${serialiseMetric(metric) ?? ''}`])),
})

/** Whoever has only looked at the form of a new record, or set its day, begins anew the next time. */
export const isBegun = ({ metrics, photos, videos }: RecordValues): boolean =>
  !!(photos.length || videos.length || metrics.some((metric) => serialiseMetric(metric)))

/** A draft of an earlier version has its day and its time apart, also when nobody has begun it, and a film alone. */
export function renewDraft(record: RecordValues & { date?: string; time?: string; video?: RecordVideo | null }): void {
  const { date, time, video } = record
  if (video) record.videos = [video]
  if (date && isBegun(record)) record.moment ||= `${date} ${time}`
  delete record.date
  delete record.time
  delete record.video
}

/** A new weight has no pictures, also when some were chosen while it was another kind of record. */
export const hasMedia = ({ code, known }: RecordValues): boolean => code !== 'weight' || !!known

const isOwn = (record: RecordValues, part: string) => !!record.known && partsOf(record)[part] !== record.known[part]
export const isChanged = (record: RecordValues): boolean =>
  Object.keys(partsOf(record)).some((part) => isOwn(record, part))

/** The backend's still picture of a film. */
const posterOf = (url: string) => {
  const poster = url.replace(/\.(mp4|mov|avi|wmv|flv|mkv)$/i, '.jpg')
  return poster === url ? `${url}_thumb.jpg` : poster
}

function read(told: GrowthRecord, types: BehaviorType[]): RecordValues {
  const { code, name, metrics } = types.find((type) => type.code === told.eventTypeCode) ?? {
    code: told.eventTypeCode,
    name: told.eventTypeName,
  }
  const record = {
    ...emptyRecord(),
    code,
    name,
    metrics: prepareMetrics(metrics),
    moment: formatTime(findRecordTime(told), MINUTES),
    photos: urlsIn(told.photoUrls),
    videos: urlsIn(told.videoUrls).map((url) => ({ url, thumbUrl: posterOf(url), duration: 0 })),
  }
  fillMetrics(record.metrics, told.metricDataList)
  return record
}

/**
 * The newest list with what the user has added and without what they have removed; nobody else's entries are touched.
 */
function overNewest<One>(newest: One[], own: One[], urlOf: (one: One) => string, known = ''): One[] {
  const before = known.split(',')
  const [urlsNow, ownUrls] = [newest.map(urlOf), own.map(urlOf)]
  return [
    ...newest.filter((one) => ownUrls.includes(urlOf(one)) || !before.includes(urlOf(one))),
    ...own.filter((one) => !before.includes(urlOf(one)) && !urlsNow.includes(getUploadedUrl(urlOf(one)))),
  ]
}

/** Takes the newest record; what the user has changed stays. */
export function takeOver(record: RecordValues, told: GrowthRecord, types: BehaviorType[]): void {
  const newest = read(told, types)
  const own = record.metrics.filter((metric) => isOwn(record, nameOf(metric)))
  const { moment, photos, videos, known } = record
  Object.assign(record, newest, {
    known: partsOf(newest),
    photos: overNewest(newest.photos, photos, String, known?.photos),
    videos: overNewest(newest.videos, videos, urlOf, known?.video),
    metrics: newest.metrics.map((metric) => own.find((one) => nameOf(one) === nameOf(metric)) ?? metric),
    ...(isOwn(record, 'moment') && { moment }),
  })
}
