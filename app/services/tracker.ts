import { onAppHide, onAppShow } from '../shell/app-life'
import { log } from '../shell/log'
import { pageStack } from '../shell/page-stack'
import { storage } from '../shell/storage'
import { systemInfo } from '../shell/system'
import { USER_TRACK } from './endpoints/general'
import { reportTroubleTo } from './read-reply'
import { request } from './request'

type EventData = Record<string, unknown>
type TrackRecord = ReturnType<typeof buildTrackRecord>

const QUEUE_LIMIT = 10
const QUEUE_WAIT = 5000

/** Before the user's consent nothing is recorded, and nothing is kept for later. */
let active = false
let flush: Promise<void> | null = null
const queue: TrackRecord[] = []
let timer: ReturnType<typeof setTimeout> | undefined

/** What happened, and where the user was then. Addresses go without their query. */
function buildTrackRecord(eventName: string, eventData: EventData) {
  const [page, below] = pageStack.slice(-2).reverse()
  const { model, language, windowWidth, windowHeight, platform, system } = systemInfo()
  return {
    hostName: model.replace(/\s+/g, '') || 'unknown',
    language: language || 'zh-CN',
    referrer: below ? `/${below.route}` : '',
    screen: `${windowWidth}x${windowHeight}`,
    title: page ? page.query.title || page.route : '',
    url: page ? `/${page.route}` : '',
    eventName,
    eventData,
    userAgent: `${platform} ${system}`,
  }
}

function mayTrack(name: string): boolean {
  if (!name) log('warn', 'services/tracker', '事件名不能为空')
  return !!name && active
}

/** A failed event is lost: counting never disturbs anybody. */
export async function sendTrackEvent(record: TrackRecord): Promise<void> {
  if (!active) return
  try {
    await request({ url: USER_TRACK.SEND, method: 'POST', data: record, unnoticed: true })
  } catch (error) {
    log('warn', 'services/tracker', record.eventName, error)
  }
}

/** Sends one usage event at once. Never rejects. */
export async function trackEvent(name: string, data: EventData = {}): Promise<void> {
  if (mayTrack(name)) await sendTrackEvent(buildTrackRecord(name, data))
}

/** Counts one usage event; it is sent with others, ten at a time or when the user rests for five seconds. */
export function trackEventAsync(name: string, data: EventData = {}): void {
  if (!mayTrack(name)) return
  queue.push(buildTrackRecord(name, data))
  clearTimeout(timer)
  timer = setTimeout(flushTrackQueue, QUEUE_WAIT)
  if (queue.length >= QUEUE_LIMIT) void flushTrackQueue()
}

async function sendInTurn() {
  while (queue.length) await sendTrackEvent(queue.shift()!)
}

/**
 * Sends what waits, one event after another: ten calls at once would hold up on a slow network what the user waits for.
 * Resolves when all have arrived.
 */
export const flushTrackQueue = (): Promise<void> => (flush ??= sendInTurn().finally(() => (flush = null)))

/** The user has agreed that usage is counted; later starts remember it. */
export function activateTracker(): void {
  storage.trySet('user_privacy_consented', true)
  if (active) return
  active = true
  onAppShow(() => trackEventAsync('app_show', { timestamp: Date.now() }))
  onAppHide(() => {
    // The phone may stop the app at any moment, and nobody waits for a page.
    queue.splice(0).forEach(sendTrackEvent)
    trackEventAsync('app_hide', { timestamp: Date.now() })
  })
}

reportTroubleTo(trackEventAsync)
