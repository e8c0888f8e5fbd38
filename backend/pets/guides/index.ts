import type { Id } from '../../core/store'
import { varietyOf } from '../categories'
import type { Guide } from './guide'

const FILES = [
  () => import('./fish'),
  () => import('./shrimps'),
  () => import('./turtles'),
  () => import('./lizards'),
  () => import('./cats'),
  () => import('./rabbits'),
  () => import('./hamsters'),
  () => import('./birds'),
  () => import('./dogs/companions'),
  () => import('./dogs/gundogs'),
  () => import('./dogs/guardians'),
  () => import('./dogs/herding'),
  () => import('./dogs/hounds'),
  () => import('./dogs/native'),
  () => import('./dogs/terriers'),
  () => import('./plants/flowers'),
  () => import('./plants/foliage'),
  () => import('./plants/herbs'),
  () => import('./plants/shade'),
  () => import('./plants/succulents'),
  () => import('./plants/water'),
]

/** All guides, in time: `guidesRead` tells when. */
export const GUIDES: Guide[] = []

async function read() {
  for (const load of FILES) GUIDES.push(...(await load()).default)
}

let reading: Promise<void> | undefined
/** Guides are read after the backend's first answer. Whoever may need one earlier waits for this. */
export const guidesRead = () => (reading ??= read())

/** What is known of a breed. One that stands in two categories has one guide. */
export function guideTo(breedId: Id | null | undefined) {
  const name = varietyOf(breedId)?.name
  return GUIDES.find((guide) => guide.name === name)
}

/** What a guide says under a name, such as 换水. */
export function lineIn({ document }: Guide, name: string) {
  const lines = document.tabs!.flatMap(({ sections }) => sections?.[0]?.fields ?? [])
  const text = lines.find(({ label }) => label === name)?.value
  return typeof text === 'string' ? text : undefined
}
