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
import { devicesAmong } from './shared-devices'
import { passes, recipientsOf, shareFilters, type OwnShare, type ShareFilter } from './shares-list'

interface Shares {
  own: OwnShare[]
  received: ReceivedShare[]
}

/** An answer without data is an empty list. */
function listOf<Item>(reply: ApiResponse<Item[]>): Item[] {
  if (!hasSucceeded(reply)) throw reply
  return reply.data ?? []
}

/** One that cannot be read has no name and no devices; its shares are there all the same. */
async function readSpace(id: ShareRecord['petSpaceId']) {
  const [space, bindings] = await Promise.all([getSpace(id), getSpaceDevices(id)]).catch(() => [])
  return {
    name: space?.data?.name || '未命名空间',
    type: space?.data?.type || 1,
    devices: devicesAmong(bindings?.data),
  }
}

async function describe(records: ShareRecord[]): Promise<OwnShare[]> {
  const ids = [...new Set(records.map(({ petSpaceId }) => petSpaceId))]
  const spaces = new Map(await Promise.all(ids.map(async (id) => [id, await readSpace(id)] as const)))
  const since = ({ createTime }: ShareRecord) => parseTime(createTime)?.getTime() ?? 0
  return records
    .map((record): OwnShare => {
      const { name, type, devices } = spaces.get(record.petSpaceId)!
      const withheld = (record.excludeItems ?? [])
        .filter(({ objectType }) => objectType === BINDING.DEVICE)
        .map(({ objectId }) => String(objectId))
      return {
        ...record,
        spaceName: name,
        spaceType: type,
        devices: devices.filter(({ id }) => !withheld.includes(id)),
        recipients: recipientsOf(record),
      }
    })
    .sort((a, b) => since(b) - since(a))
}

/** Milliseconds until the page looks whether another phone has changed something. */
const UNTIL_NEXT_LOOK = 5000

const listAll = () => Promise.all([listShares().then(listOf), listReceivedShares().then(listOf)])

/** What the user shares with others, and others with the user. */
export function useShares() {
  /** The newest answer as it came: describing it takes a call for each space. */
  let known = ''
  const shares = useRecord<Shares>(
    async () => {
      const [own, received] = await listAll()
      known = JSON.stringify([own, received])
      return { code: 0, data: { own: await describe(own), received } }
    },
    { cache: createResponseCache('shares') },
  )
  async function look() {
    const now = await listAll().catch(() => null)
    if (now && !shares.isLoading.value && JSON.stringify(now) !== known) await shares.refresh()
  }
  useIntervalWhileShown(UNTIL_NEXT_LOOK, () => void look())

  const received = computed(() => shares.data.value?.received ?? [])
  const all = computed(() => [...(shares.data.value?.own ?? []), ...received.value])

  const filter = ref<ShareFilter>('all')
  const filters = computed(() =>
    shareFilters.map((one) => ({ ...one, count: all.value.filter((share) => passes(one.key, share)).length })),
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
    shown: computed(() => all.value.filter((share) => passes(filter.value, share))),
    /** The backend's word for a status. */
    labelOf: (status: number, otherwise = '') => labels.value[status] || otherwise,
  }
}
export type LabelOf = ReturnType<typeof useShares>['labelOf']
