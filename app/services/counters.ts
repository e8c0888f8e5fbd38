import { createListeners } from '../shell/listeners'
import { log } from '../shell/log'
import { storage } from '../shell/storage'
import { PET } from './endpoints/pets'
import { PET_SPACE } from './endpoints/spaces'
import { succeeded, type PageResult } from './reply'
import { request, type RequestOptions } from './request'
import { currentSession, onSessionEnd } from './session'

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

const names = Object.keys(STORAGE_KEYS) as Counter[]
const countersFrom = (read: (name: Counter) => number) =>
  Object.fromEntries(names.map((name) => [name, read(name)])) as Counters

const counters = countersFrom((name) => storage.get<number>(STORAGE_KEYS[name]) || 0)
const listeners = createListeners<Counters>('services/counters')
/** Told by the backend since the start or the sign-in. Before that a zero means nothing. */
const heard = new Set<Counter>()
/** Of several questions about the same numbers only the newest counts. */
const newest = new Map<string, symbol>()

/** Asks the backend for some of the counters; they keep their values when that fails. */
async function fetchCounters<T>(call: RequestOptions, read: (data: T) => Partial<Counters>): Promise<void> {
  const session = currentSession()
  const question = Symbol()
  newest.set(call.url, question)
  try {
    const reply = await request<T>(call)
    if (session !== currentSession() || newest.get(call.url) !== question) return
    if (succeeded(reply) && reply.data) globalDataStore.updateData(read(reply.data))
  } catch (error) {
    log('warn', 'services/counters', '❌ 获取数据失败:', call.url, error)
  }
}

/** The user's numbers as both tabs show them: at once from the last run, then from the backend. */
export const globalDataStore = {
  addListener: listeners.add,
  removeListener: listeners.remove,
  getData: (): Counters => ({ ...counters }),
  /** False while the number is no more than a guess. */
  isKnown: (name: Counter): boolean => counters[name] > 0 || heard.has(name),

  /** Takes new values, stores them and tells the listeners once; nothing happens when nothing differs. */
  updateData(values: Partial<Counters>): void {
    const given = names.filter((name) => typeof values[name] === 'number')
    const changed = given.filter((name) => values[name] !== counters[name] || !globalDataStore.isKnown(name))
    for (const name of given) heard.add(name)
    if (!changed.length) return
    for (const name of changed) counters[name] = values[name]!
    for (const name of names) storage.trySet(STORAGE_KEYS[name], counters[name])
    listeners.tell(counters)
  },

  clear(): void {
    globalDataStore.updateData(countersFrom(() => 0))
    heard.clear()
  },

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
    // The home tab needs none of the community's paths.
    const { COMMUNITY } = await import('./endpoints/community')
    await fetchCounters<PageResult<unknown>>(
      { url: COMMUNITY.POST_LIST_MY, method: 'POST', data: { pageNo: 1, pageSize: 1 } },
      ({ total = 0 }) => ({ postCount: total }),
    )
  },

  /** Posts, fans and following come with the user's record: who loads that hands them to `updateData`. */
  async refreshAll(): Promise<void> {
    await Promise.all([globalDataStore.fetchHomeData(), globalDataStore.fetchSpaceData()])
  },
}

onSessionEnd(() => globalDataStore.clear())
