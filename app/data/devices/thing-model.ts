import { shallowReactive } from 'vue'
import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { log } from '../../shell/log'
import type { ThingEvent, ThingFunction, ThingProperty } from './device'

/** The thing model of a product: what its devices measure, what they can do, and what they report. */
export interface ThingModel {
  properties: ThingProperty[]
  functions: ThingFunction[]
  events: ThingEvent[]
}

/** Used while the thing model of a product isn't known. */
export const EMPTY_THING_MODEL: ThingModel = { properties: [], functions: [], events: [] }

function toArray(arrayOrObject: unknown): unknown[] {
  if (Array.isArray(arrayOrObject)) return arrayOrObject
  return arrayOrObject && typeof arrayOrObject === 'object' ? Object.values(arrayOrObject) : []
}

/**
 * Parses a thing model. It can be JSON text or an object, and its lists can be arrays or objects with ids as keys.
 * Returns only the lists that the model contains, or null if the text isn't valid JSON.
 */
export function parseThingModel(metadata: unknown): Partial<ThingModel> | null {
  try {
    const model = (typeof metadata === 'string' ? JSON.parse(metadata) : metadata) ?? {}
    const listNames = Object.keys(EMPTY_THING_MODEL).filter((kind) => model[kind])
    return Object.fromEntries(listNames.map((kind) => [kind, toArray(model[kind])])) as Partial<ThingModel>
  } catch (error) {
    log('error', 'data/thing-model', '物模型解析失败:', error)
    return null
  }
}

/** Thing models by product id, cached until the app is closed. A product without a thing model has empty lists. */
const loadedModels = shallowReactive(new Map<string, ThingModel>())
const runningRequests = new Map<string, Promise<ThingModel | null>>()
/** Time for which the result of a finished request is reused, even if the request failed. */
const REQUEST_REUSE_MS = 100

async function fetchThingModel(productId: string): Promise<ThingModel | null> {
  const url = fillPath(DEVICE.GET_PRODUCT, { id: productId })
  const { data } = await request<{ metadata?: unknown }>({ url })
  if (!data) return null
  if (!data.metadata) log('warn', 'data/thing-model', '产品没有物模型:', productId)
  const model = { ...EMPTY_THING_MODEL, ...parseThingModel(data.metadata) }
  loadedModels.set(productId, model)
  return model
}

/** Returns the thing model of a product if it has been loaded, otherwise null. Reactive. */
export const findCachedThingModel = (productId: string): ThingModel | null => loadedModels.get(productId) ?? null

/**
 * Loads the thing model of a product, or returns the cached one. Resolves to null if the reply contains no product, and
 * rejects if the request fails.
 */
export function loadThingModel(productId: string): Promise<ThingModel | null> {
  if (loadedModels.has(productId)) return Promise.resolve(loadedModels.get(productId)!)
  const runningRequest = runningRequests.get(productId)
  if (runningRequest) return runningRequest
  const newRequest = fetchThingModel(productId)
  const forgetRequestAfterDelay = () => setTimeout(() => runningRequests.delete(productId), REQUEST_REUSE_MS)
  newRequest.then(forgetRequestAfterDelay, forgetRequestAfterDelay)
  runningRequests.set(productId, newRequest)
  return newRequest
}
