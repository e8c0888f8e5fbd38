import type { Id } from '../../core/store'
import { findBreed } from '../categories'
import type { Guide } from './guide'

const GUIDE_FILES = [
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

/** All guides. The list is complete when the promise from `waitForGuides` has resolved. */
export const GUIDES: Guide[] = []

async function loadGuides() {
  for (const importFile of GUIDE_FILES) GUIDES.push(...(await importFile()).default)
}

let loading: Promise<void> | undefined
/**
 * Loads the guides, if that has not begun yet. The backend does this after its first reply, so that it starts faster.
 * Wait for this promise before you use guides.
 */
export const waitForGuides = () => (loading ??= loadGuides())

/** Finds the guide of a breed. A breed that belongs to two categories has only one guide. */
export function findGuide(breedId: Id | null | undefined) {
  const name = findBreed(breedId)?.name
  return GUIDES.find((guide) => guide.name === name)
}

/** Finds the text with a certain label in a guide, such as 换水. */
export function findGuideText({ document }: Guide, name: string) {
  const lines = document.tabs!.flatMap(({ sections }) => sections?.[0]?.fields ?? [])
  const text = lines.find(({ label }) => label === name)?.value
  return typeof text === 'string' ? text : undefined
}
