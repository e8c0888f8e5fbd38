import { shallowReactive } from 'vue'
import { DEVICE } from '../../services/endpoints/devices'
import { fillPath } from '../../services/fill-path'
import { request } from '../../services/request'
import { log } from '../../shell/log'
import type { ThingEvent, ThingFunction, ThingProperty } from './device'

/** A thing model as the app reads it, whichever way it was sent. */
export interface ThingLists {
  properties: ThingProperty[]
  functions: ThingFunction[]
  events: ThingEvent[]
}

/** Of a product of which nothing is known yet. */
export const NO_MODEL: ThingLists = { properties: [], functions: [], events: [] }

function listOf(entries: unknown): never[] {
  if (Array.isArray(entries)) return entries as never[]
  return entries && typeof entries === 'object' ? (Object.values(entries) as never[]) : []
}

/**
 * Reads a thing model: JSON text or a record, its lists as lists or as records by id. Holds only the lists that the
 * model has; null when the text is no JSON.
 */
export function readThingModel(metadata: unknown): Partial<ThingLists> | null {
  try {
    const model = (typeof metadata === 'string' ? JSON.parse(metadata) : metadata) ?? {}
    const kinds = Object.keys(NO_MODEL).filter((kind) => model[kind])
    return Object.fromEntries(kinds.map((kind) => [kind, listOf(model[kind])]))
  } catch (error) {
    log('error', 'data/thing-model', '物模型解析失败:', error)
    return null
  }
}

/** Product id → its model, for as long as the app runs; empty for a product that does not say what it can do. */
const models = shallowReactive(new Map<string, ThingLists>())
const pending = new Map<string, Promise<ThingLists | null>>()
/** A request that has ended still answers those who ask right after it. */
const AFTERGLOW = 100

async function fetchThingModel(productId: string): Promise<ThingLists | null> {
  const url = fillPath(DEVICE.GET_PRODUCT, { id: productId })
  const { data } = await request<{ metadata?: unknown }>({ url })
  if (!data) return null
  if (!data.metadata) log('warn', 'data/thing-model', '产品没有物模型:', productId)
  const model = { ...NO_MODEL, ...readThingModel(data.metadata) }
  models.set(productId, model)
  return model
}

/** Null while it is not known. Reactive. */
export const cachedThingModel = (productId: string): ThingLists | null => models.get(productId) ?? null

/** What a product can do, asked for once in a run of the app. Null when it cannot be told; fails with the request. */
export function loadThingModel(productId: string): Promise<ThingLists | null> {
  if (models.has(productId)) return Promise.resolve(models.get(productId)!)
  const known = pending.get(productId)
  if (known) return known
  const asked = fetchThingModel(productId)
  const forget = () => setTimeout(() => pending.delete(productId), AFTERGLOW)
  asked.then(forget, forget)
  pending.set(productId, asked)
  return asked
}
