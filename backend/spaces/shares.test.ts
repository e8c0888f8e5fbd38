import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { ReceivedShare, ShareRecord } from '../../app/data/spaces/share'
import type { SpaceRecord } from '../../app/data/spaces/space'
import { sampleBackend } from '../testing'

const CAT_CORNER = 2
const FEEDER = '1973288016459321345'
const HOUR = 3_600_000
const DAY = 24 * HOUR

const backend = await sampleBackend()
/** 小林 owns the cat corner; 周周 and 阿满 do not. */
let owner: string
let guest: string
let stranger: string
beforeEach(async () => {
  ;({ owner, guest, stranger } = await backend.signInSamples())
})

const call = (token: string | undefined, path: string, body?: unknown) =>
  backend.call(`/app-api/pet/space/${path}`, { token, body })
const codeOf = async (...args: Parameters<typeof call>) => (await call(...args)).code

const create = async (more: object = {}): Promise<ShareRecord> =>
  (
    await call(owner, 'share', {
      petSpaceId: CAT_CORNER,
      shareType: 'ACCOUNT',
      sharee: '13800000003',
      expireTime: Date.now() + 7 * DAY,
      ...more,
    })
  ).data
const accept = (token: string, code: string | number, type = 1) =>
  codeOf(token, `share/accept/${encodeURIComponent(code)}?type=${type}`, {})
const received = async (token: string, { id }: ShareRecord): Promise<ReceivedShare> =>
  (await call(token, 'received_share/list')).data.find((one: ReceivedShare) => one.shareId === id)
const listed = async ({ id }: ShareRecord): Promise<ShareRecord> =>
  (await call(owner, 'share/list')).data.find((one: ShareRecord) => one.id === id)

/** What a user can see of the cat corner and its feeder, wherever one could look. */
async function sees(token: string) {
  const spaces = (await call(token, 'page?pageSize=100')).data.list as SpaceRecord[]
  const bound = await call(token, `getbind?spaceId=${CAT_CORNER}&objectType=2`)
  const device = await backend.call(`/app-api/iot/device/instance/${FEEDER}/detail`, { token })
  const state = await backend.call('/app-api/iot/device/instance/state-detail', { token, body: [FEEDER] })
  return {
    space: spaces.some(({ id }) => id === CAT_CORNER),
    feeder: [bound.data?.length > 0, device.code === 0, state.data?.length > 0],
  }
}
const NOTHING = { space: false, feeder: [false, false, false] }
const ALL = { space: true, feeder: [true, true, true] }

test('what the owner grants, the guest gets; what the owner changes or takes back, the guest loses at once', async () => {
  const share = await create()
  expect(await sees(guest)).toEqual(NOTHING)
  expect(await received(guest, share)).toMatchObject({ sharerUserName: '小林', recipientStatus: 3, shareStatus: 3 })
  expect(await accept(guest, share.shareCode)).toBe(0)
  expect(await sees(guest)).toEqual(ALL)

  const edit = (more: object) => codeOf(owner, 'share/edit', { shareId: share.id, revoke: false, ...more })
  const excludeItems = [{ objectId: FEEDER, objectType: 2 }]
  expect(await edit({ expireTime: 9999, excludeItems })).toBe(0)
  expect(await sees(guest)).toEqual({ ...NOTHING, space: true })
  expect((await call(owner, `share/info/${share.id}`, {})).data.devices).toEqual([])
  expect(await edit({ expireTime: 9999, excludeItems: [] })).toBe(0)
  expect(await sees(guest)).toEqual(ALL)

  const { recipients } = await listed(share)
  expect(recipients).toMatchObject([{ recipientUserName: '周周', acceptStatus: 1 }])
  const reportId = recipients![0].id
  expect(await codeOf(owner, `share/revoke/${share.id}`, { shareId: share.id, reportId })).toBe(0)
  expect(await sees(guest)).toEqual(NOTHING)
  expect((await listed(share)).shareStatus).toBe(0)
  expect(await accept(guest, share.shareCode)).not.toBe(0)
})

test('a device that moves in later stays with the owner until it is shared, too', async () => {
  const share = await create()
  await accept(guest, share.shareCode)
  const LAMP = '1981736540928843777'
  const bind = (objectId: string) => codeOf(owner, 'createBind', { spaceId: CAT_CORNER, objectId, objectType: 2 })
  expect([await bind(LAMP), await bind(FEEDER)]).toEqual([0, 0])
  const bound = await call(guest, `getbind?spaceId=${CAT_CORNER}&objectType=2`)
  expect(bound.data.map((one: { objectId: string }) => one.objectId)).toEqual([FEEDER])
})

test('whether a device is online is told to nobody with whom it is not shared', async () => {
  const isOnline = async (token: string) =>
    (await backend.call(`/app-api/iot/device/online?deviceId=${FEEDER}`, { token })).data.isOnline
  expect([await isOnline(owner), await isOnline(guest)]).toEqual([true, false])
})

test('access ends with its time', async () => {
  const expireTime = Date.now() + HOUR
  const share = await create({ expireTime })
  await accept(guest, share.shareCode)
  expect(await sees(guest)).toEqual(ALL)
  vi.useFakeTimers({ toFake: ['Date'], now: expireTime + 1 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await sees(guest)).toEqual(NOTHING)
  expect(await codeOf(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})).toBe(404)
})

test('a card lets in whoever opens it, until the owner deletes the share', async () => {
  const share = await create({ shareType: 'WECHAT', sharee: undefined })
  const look = () => call(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})
  expect((await look()).data).toMatchObject({ sharerUserName: '小林', spaceName: '年糕的小天地' })
  expect([await accept(guest, share.shareCode), await accept(stranger, share.shareCode)]).toEqual([0, 0])
  expect([await sees(guest), await sees(stranger)]).toEqual([ALL, ALL])
  expect(await codeOf(owner, `share/delete/${share.id}`, { shareId: share.id })).toBe(0)
  expect([await sees(guest), await sees(stranger)]).toEqual([NOTHING, NOTHING])
  expect((await look()).code).not.toBe(0)
})

test('who leaves a space closes its card for nobody else; whom the owner sends away does', async () => {
  const share = await create({ shareType: 'WECHAT', sharee: undefined })
  const end = async (token: string, of: string) => {
    const reportId = (await received(of, share)).recipientId
    return codeOf(token, `share/revoke/${share.id}`, { shareId: share.id, reportId })
  }
  const look = () => codeOf(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})
  expect([await accept(guest, share.shareCode), await end(guest, guest), await look()]).toEqual([0, 0, 0])
  expect([await accept(stranger, share.shareCode), await end(owner, stranger), await end(stranger, stranger)]).toEqual([
    0, 0, 0,
  ])
  expect(await look()).not.toBe(0)
})

test('whom the owner sends away comes back by no card, also under a second number; the others stay', async () => {
  const card = { shareType: 'WECHAT', sharee: undefined }
  const [share, unused] = [await create(card), await create(card)]
  expect([await accept(guest, share.shareCode), await accept(stranger, share.shareCode)]).toEqual([0, 0])
  const reportId = (await received(stranger, share)).recipientId
  expect(await codeOf(owner, `share/revoke/${share.id}`, { shareId: share.id, reportId })).toBe(0)
  const { accessToken: again } = await backend.signIn('13912340001')
  const known = [share, unused, await received(stranger, share)].map(({ shareCode }) => shareCode || 'none')
  for (const code of known) expect([await accept(stranger, code), await accept(again, code)]).not.toContain(0)
  expect([await sees(stranger), await sees(again), await sees(guest)]).toEqual([NOTHING, NOTHING, ALL])
  // Once the owner has sent it again, it is good again, until the next who came is sent away with their share.
  const { shareCode } = await listed(unused)
  expect(await accept(again, shareCode)).toBe(0)
  expect(await codeOf(owner, `share/delete/${share.id}`, { shareId: share.id })).toBe(0)
  expect(await accept(stranger, shareCode)).not.toBe(0)
})

describe('who may do what with an invitation', () => {
  let share: ShareRecord
  let reportId: unknown
  beforeEach(async () => {
    share = await create()
    reportId = (await received(guest, share)).recipientId
  })

  test('only the one it is addressed to takes it; its number is no code for others', async () => {
    for (const token of [stranger, owner]) {
      expect([await accept(token, share.shareCode), await accept(token, share.id)]).not.toContain(0)
    }
    expect(await codeOf(undefined, `share/wxinfo?shareCode=${share.id}`, {})).not.toBe(0)
    expect([await accept(guest, share.id), await accept(guest, share.id)]).toEqual([0, 0])
  })

  test.each([
    ['the guest deletes the whole share', () => guest, 'delete', false],
    ['a stranger deletes it', () => stranger, 'delete', false],
    ['a stranger ends it', () => stranger, 'revoke', true],
    ['the owner deletes it in the name of the guest', () => owner, 'delete', true],
  ])('%s: refused', async (_, token, path, named) => {
    const body = { shareId: share.id, ...(named && { reportId }) }
    expect(await codeOf(token(), `share/${path}/${share.id}`, body)).not.toBe(0)
    expect([(await received(guest, share)).recipientStatus, (await listed(share)).shareStatus]).toEqual([3, 3])
  })

  test('the guest puts it away: the owner reads how it ended', async () => {
    await accept(guest, share.shareCode)
    expect(await codeOf(guest, `share/delete/${share.id}`, { shareId: share.id, reportId })).toBe(0)
    expect([await received(guest, share), await sees(guest)]).toEqual([undefined, NOTHING])
    expect((await listed(share)).shareStatus).toBe(0)
  })

  test('who was refused three times has to wait until tomorrow', async () => {
    expect(await codeOf(guest, `share/delete/${share.id}`, { shareId: share.id, reportId })).toBe(0)
    for (const times of [2, 3]) expect([times, await accept(guest, (await create()).shareCode, 2)]).toEqual([times, 0])
    expect(await create()).toBeNull()
    expect((await create({ shareType: 'WECHAT', sharee: undefined })).shareCode).toBeTruthy()
  })

  test('an invitation that is sent again takes the place of the first', async () => {
    const again = await create()
    expect([await received(guest, share), await listed(share)]).toEqual([undefined, undefined])
    expect(await accept(guest, again.shareCode)).toBe(0)
  })

  test('a second share of the same space takes the place of the first', async () => {
    await accept(guest, share.shareCode)
    const second = await create({ excludeItems: [{ objectId: FEEDER, objectType: 2 }] })
    await accept(guest, second.shareCode)
    expect(await sees(guest)).toEqual({ ...NOTHING, space: true })
  })
})

test.each([
  ['to a number that nobody has', { sharee: '13911112222' }],
  ['to oneself', { sharee: '13800000001' }],
  ['of a space that is not theirs', { petSpaceId: 104 }],
  ['that is over already', { expireTime: Date.now() - DAY }],
])('a share %s is refused with a reason', async (_, more) => {
  const { code, msg } = await call(owner, 'share', {
    petSpaceId: CAT_CORNER,
    shareType: 'ACCOUNT',
    sharee: '13800000003',
    ...more,
  })
  expect(code).not.toBe(0)
  expect(msg).not.toBe('')
})

test('nobody finds out whose numbers are registered by trying one after the other', async () => {
  const shareWith = (sharee: string) =>
    codeOf(owner, 'share', { petSpaceId: CAT_CORNER, shareType: 'ACCOUNT', sharee, expireTime: 0 })
  for (let i = 0; i < 20; i++) expect(await shareWith(`139000000${10 + i}`)).not.toBe(0)
  expect(await shareWith('13800000003')).not.toBe(0)
})

test("a stranger who knows the number fills nobody's list with invitations", async () => {
  const invite = async (place: number) => {
    const { data: petSpaceId } = await call(stranger, 'create', { name: `第${place}个`, catatoryId: 1 })
    return (await call(stranger, 'share', { petSpaceId, shareType: 'ACCOUNT', sharee: '13800000003' })).msg
  }
  const create = async (name: string) => (await call(stranger, 'create', { name, catatoryId: 1 })).msg
  expect(await create('长'.repeat(51))).toBe('内容过长，请删减后再试')
  // Accents pile up over what stands above.
  expect(await create('a' + '\u0301'.repeat(40))).toBe('')
  expect((await call(stranger, 'get-my-all?pageSize=1')).data[0].name).toHaveLength(9)

  const before = (await call(guest, 'received_share/list')).data.length
  for (let place = 1; place <= 20; place++) expect(await invite(place)).toBe('')
  expect(await invite(21)).toBe('对方还没有答复您之前的邀请，请先等一等')
  expect((await call(guest, 'received_share/list')).data).toHaveLength(before + 20)
})
