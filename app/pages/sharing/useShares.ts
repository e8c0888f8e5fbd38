import { computed, onScopeDispose, ref } from 'vue'
import { useRecord } from '../../composables/useRecord'
import { useIntervalWhileShown } from '../../composables/useAutoRefresh'
import {
  isPendingInvitation,
  listReceivedShares,
  listShares,
  type ReceivedShare,
  type ShareRecord,
} from '../../data/spaces/share'
import { BINDING } from '../../data/general/codes'
import { getSpace, getSpaceDevices } from '../../data/spaces/space'
import { parseTime } from '../../data/general/time-labels'
import { getDictResponse } from '../../services/dictionary'
import { hasSucceeded, type ApiResponse } from '../../services/reply'
import { createResponseCache } from '../../services/response-cache'
import { on } from '../../services/events'
import { toSharedDevices } from './shared-devices'
import { matchesFilter, getRecipients, shareFilters, type OwnShare, type ShareFilter } from './shares-list'

interface Shares {
  own: OwnShare[]
  received: ReceivedShare[]
}

/** Returns the list from a reply. It is empty if the reply has no data. Throws if the request has failed. */
function requireList<Item>(reply: ApiResponse<Item[]>): Item[] {
  if (!hasSucceeded(reply)) throw reply
  return reply.data ?? []
}

/**
 * Loads the name, type and devices of a space. If that fails, returns default values, so that its shares can be listed
 * all the same.
 */
async function loadSpace(id: ShareRecord['petSpaceId']) {
  const [space, bindings] = await Promise.all([getSpace(id), getSpaceDevices(id)]).catch(() => [])
  return {
    name: space?.data?.name || '未命名空间',
    type: space?.data?.type || 1,
    devices: toSharedDevices(bindings?.data),
  }
}

/** Adds the name, type and devices of its space to each share. Returns the newest shares first. */
async function addSpaceDataToShares(records: ShareRecord[]): Promise<OwnShare[]> {
  const ids = [...new Set(records.map(({ petSpaceId }) => petSpaceId))]
  const spaces = new Map(await Promise.all(ids.map(async (id) => [id, await loadSpace(id)] as const)))
  const getCreateTime = ({ createTime }: ShareRecord) => parseTime(createTime)?.getTime() ?? 0
  return records
    .map((record): OwnShare => {
      const { name, type, devices } = spaces.get(record.petSpaceId)!
      const excludedIds = (record.excludeItems ?? [])
        .filter(({ objectType }) => objectType === BINDING.DEVICE)
        .map(({ objectId }) => String(objectId))
      return {
        ...record,
        spaceName: name,
        spaceType: type,
        devices: devices.filter(({ id }) => !excludedIds.includes(id)),
        recipients: getRecipients(record),
      }
    })
    .sort((a, b) => getCreateTime(b) - getCreateTime(a))
}

/** Milliseconds between two checks for changes that were made on another phone. */
const CHECK_INTERVAL = 5000

const loadShareLists = () => Promise.all([listShares().then(requireList), listReceivedShares().then(requireList)])

/** Returns the spaces that the user shares with others, and the invitations that the user has received. */
export function useShares() {
  /**
   * The last loaded lists as JSON. They are compared with new ones, because `addSpaceDataToShares` sends two requests
   * for each space and should only run after a change.
   */
  let lastLists = ''
  async function loadShares() {
    const [own, received] = await loadShareLists()
    lastLists = JSON.stringify([own, received])
    return { code: 0, data: { own: await addSpaceDataToShares(own), received } }
  }
  const shares = useRecord<Shares>(loadShares, { cache: createResponseCache('shares') })
  async function refreshSharesIfChanged() {
    const lists = await loadShareLists().catch(() => null)
    if (lists && !shares.isLoading.value && JSON.stringify(lists) !== lastLists) await shares.refresh()
  }
  useIntervalWhileShown(CHECK_INTERVAL, () => void refreshSharesIfChanged())

  const received = computed(() => shares.data.value?.received ?? [])
  const allShares = computed(() => [...(shares.data.value?.own ?? []), ...received.value])

  const filter = ref<ShareFilter>('all')
  const filters = computed(() =>
    shareFilters.map((filterOption) => ({
      ...filterOption,
      count: allShares.value.filter((share) => matchesFilter(filterOption.key, share)).length,
    })),
  )

  const labels = ref<Record<string, string>>({})
  void getDictResponse('share_status').then(({ data }) => {
    labels.value = Object.fromEntries(data.map(({ value, label }) => [value, label]))
  })

  onScopeDispose(on('shareCreated', () => void shares.refresh()))

  return {
    shares,
    received,
    invitationCount: computed(() => received.value.filter(isPendingInvitation).length),
    filter,
    filters,
    visibleShares: computed(() => allShares.value.filter((share) => matchesFilter(filter.value, share))),
    /** Returns the backend's name for a status of a share, or `fallback` if there is none. */
    getStatusLabel: (status: number, fallback = '') => labels.value[status] || fallback,
  }
}
export type GetStatusLabel = ReturnType<typeof useShares>['getStatusLabel']
