import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { PET } from './endpoints/pets'
import { PET_SPACE } from './endpoints/spaces'
import { hasSucceeded, type PageResult } from './reply'
import { request, type RequestOptions } from './request'
import { getCurrentSessionId, onSessionEnd } from './session'

const STORAGE_KEYS = {
  deviceCount: 'global_deviceCount',
  petCount: 'global_petCount',
  plantCount: 'global_plantCount',
  spaceTotalCount: 'global_spaceTotalCount',
  postCount: 'global_postCount',
  fansCount: 'global_fansCount',
  followingCount: 'global_followingCount',
}
type Counter = keyof typeof STORAGE_KEYS
export type Counters = Record<Counter, number>

const counterNames = Object.keys(STORAGE_KEYS) as Counter[]
const createCounters = (getValue: (name: Counter) => number) =>
  Object.fromEntries(counterNames.map((name) => [name, getValue(name)])) as Counters

const counters = createCounters((name) => storage.get<number>(STORAGE_KEYS[name]) || 0)
const listeners = createListeners<Counters>('services/counters')
/**
 * Counters whose value the backend has sent since the app start or the sign-in. A 0 in other counters means "unknown".
 */
const confirmedCounters = new Set<Counter>()
/** The latest request to each URL. Replies to older requests are ignored. */
const latestRequests = new Map<string, symbol>()

/** Requests some of the counters and stores them. If that fails, the counters keep their values. */
async function fetchCounters<T>(options: RequestOptions, readCounters: (data: T) => Partial<Counters>): Promise<void> {
  const session = getCurrentSessionId()
  const thisRequest = Symbol()
  latestRequests.set(options.url, thisRequest)
  try {
    const reply = await request<T>(options)
    if (session !== getCurrentSessionId() || latestRequests.get(options.url) !== thisRequest) return
    if (hasSucceeded(reply) && reply.data) globalDataStore.updateData(readCounters(reply.data))
  } catch (error) {
    log('warn', 'services/counters', '❌ 获取数据失败:', options.url, error)
  }
}

function setAllCountersToZero(): void {
  globalDataStore.updateData(createCounters(() => 0))
  confirmedCounters.clear()
}

/**
 * Numbers of the user's devices, pets, posts and so on, for the home and profile tabs. Starts with the values that were
 * stored when the app ran last.
 */
export const globalDataStore = {
  addListener: listeners.add,
  removeListener: listeners.remove,
  getData: (): Counters => ({ ...counters }),
  /** Whether the value of a counter can be shown. False for a 0 that does not come from the backend. */
  isCounterKnown: (name: Counter): boolean => counters[name] > 0 || confirmedCounters.has(name),

  /** Stores new values and notifies the listeners once. Does nothing if no value has changed. */
  updateData(values: Partial<Counters>): void {
    const names = counterNames.filter((name) => typeof values[name] === 'number')
    const changed = names.filter((name) => values[name] !== counters[name] || !globalDataStore.isCounterKnown(name))
    for (const name of names) confirmedCounters.add(name)
    if (!changed.length) return
    for (const name of changed) counters[name] = values[name]!
    for (const name of counterNames) storage.trySet(STORAGE_KEYS[name], counters[name])
    listeners.notify(counters)
  },

  clear: setAllCountersToZero,

  fetchHomeData: () =>
    fetchCounters<{ devices?: number; pets?: number; plants?: number }>(
      { url: PET.HOME_INFO },
      ({ devices = 0, pets = 0, plants = 0 }) => ({ deviceCount: devices, petCount: pets, plantCount: plants }),
    ),

  fetchSpaceData: () =>
    fetchCounters<PageResult<unknown>>(
      { url: PET_SPACE.PAGE, data: { pageNo: 1, pageSize: 100 } },
      ({ total = 0 }) => ({ spaceTotalCount: total }),
    ),

  async fetchPostCount(): Promise<void> {
    // Loaded only here, to keep the paths of the community out of the home tab's bundle.
    const { COMMUNITY } = await import('./endpoints/community')
    await fetchCounters<PageResult<unknown>>(
      { url: COMMUNITY.POST_LIST_MY, method: 'POST', data: { pageNo: 1, pageSize: 1 } },
      ({ total = 0 }) => ({ postCount: total }),
    )
  },

  /**
   * Requests the counters of devices, pets, plants and spaces. The numbers of posts, fans and followed users are part
   * of the user's record. Code that loads the record passes them to `updateData`.
   */
  async refreshAll(): Promise<void> {
    await Promise.all([globalDataStore.fetchHomeData(), globalDataStore.fetchSpaceData()])
  },
}

onSessionEnd(setAllCountersToZero)
