import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import type { ReceivedShare, ShareRecord } from '../../app/data/spaces/share'
import type { SpaceRecord } from '../../app/data/spaces/space'
import { startSharedBackend } from '../testing'

const CAT_CORNER = 2
const FEEDER = '1973288016459321345'
const HOUR = 3_600_000
const DAY = 24 * HOUR

const backend = await startSharedBackend()
/** Access tokens. 小林 owns the cat corner. The other two, 周周 and 阿满, can't see it at first. */
let owner: string
let guest: string
let stranger: string
beforeEach(async () => {
  ;({ owner, guest, stranger } = await backend.signInSampleUsers())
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

/** Returns whether a user can see the cat corner, and its feeder in three different replies. */
async function getVisibleParts(token: string) {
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
const EVERYTHING = { space: true, feeder: [true, true, true] }

test('gives recipients exactly the access that the owner has set, and ends it at once when the owner revokes it', async () => {
  const share = await create()
  expect(await getVisibleParts(guest)).toEqual(NOTHING)
  expect(await received(guest, share)).toMatchObject({ sharerUserName: '小林', recipientStatus: 3, shareStatus: 3 })
  expect(await accept(guest, share.shareCode)).toBe(0)
  expect(await getVisibleParts(guest)).toEqual(EVERYTHING)

  const edit = (more: object) => codeOf(owner, 'share/edit', { shareId: share.id, revoke: false, ...more })
  const excludeItems = [{ objectId: FEEDER, objectType: 2 }]
  expect(await edit({ expireTime: 9999, excludeItems })).toBe(0)
  expect(await getVisibleParts(guest)).toEqual({ ...NOTHING, space: true })
  expect((await call(owner, `share/info/${share.id}`, {})).data.devices).toEqual([])
  expect(await edit({ expireTime: 9999, excludeItems: [] })).toBe(0)
  expect(await getVisibleParts(guest)).toEqual(EVERYTHING)

  const { recipients } = await listed(share)
  expect(recipients).toMatchObject([{ recipientUserName: '周周', acceptStatus: 1 }])
  const reportId = recipients![0].id
  expect(await codeOf(owner, `share/revoke/${share.id}`, { shareId: share.id, reportId })).toBe(0)
  expect(await getVisibleParts(guest)).toEqual(NOTHING)
  expect((await listed(share)).shareStatus).toBe(0)
  expect(await accept(guest, share.shareCode)).not.toBe(0)
})

test("doesn't share devices that are added to the space later", async () => {
  const share = await create()
  await accept(guest, share.shareCode)
  const LAMP = '1981736540928843777'
  const bind = (objectId: string) => codeOf(owner, 'createBind', { spaceId: CAT_CORNER, objectId, objectType: 2 })
  expect([await bind(LAMP), await bind(FEEDER)]).toEqual([0, 0])
  const bound = await call(guest, `getbind?spaceId=${CAT_CORNER}&objectType=2`)
  expect(bound.data.map((one: { objectId: string }) => one.objectId)).toEqual([FEEDER])
})

test('hides from other users whether a device is online', async () => {
  const isOnline = async (token: string) =>
    (await backend.call(`/app-api/iot/device/online?deviceId=${FEEDER}`, { token })).data.isOnline
  expect([await isOnline(owner), await isOnline(guest)]).toEqual([true, false])
})

test('ends the access when the share expires', async () => {
  const expireTime = Date.now() + HOUR
  const share = await create({ expireTime })
  await accept(guest, share.shareCode)
  expect(await getVisibleParts(guest)).toEqual(EVERYTHING)
  vi.useFakeTimers({ toFake: ['Date'], now: expireTime + 1 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await getVisibleParts(guest)).toEqual(NOTHING)
  expect(await codeOf(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})).toBe(404)
})

test('lets everybody join who opens a WeChat card, until the owner deletes the share', async () => {
  const share = await create({ shareType: 'WECHAT', sharee: undefined })
  const readCard = () => call(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})
  expect((await readCard()).data).toMatchObject({ sharerUserName: '小林', spaceName: '年糕的小天地' })
  expect([await accept(guest, share.shareCode), await accept(stranger, share.shareCode)]).toEqual([0, 0])
  expect([await getVisibleParts(guest), await getVisibleParts(stranger)]).toEqual([EVERYTHING, EVERYTHING])
  expect(await codeOf(owner, `share/delete/${share.id}`, { shareId: share.id })).toBe(0)
  expect([await getVisibleParts(guest), await getVisibleParts(stranger)]).toEqual([NOTHING, NOTHING])
  expect((await readCard()).code).not.toBe(0)
})

test('keeps a WeChat card valid when a recipient leaves, but not when the owner removes one', async () => {
  const share = await create({ shareType: 'WECHAT', sharee: undefined })
  const revoke = async (token: string, recipient: string) => {
    const reportId = (await received(recipient, share)).recipientId
    return codeOf(token, `share/revoke/${share.id}`, { shareId: share.id, reportId })
  }
  const readCard = () => codeOf(undefined, `share/wxinfo?shareCode=${share.shareCode}`, {})
  expect([await accept(guest, share.shareCode), await revoke(guest, guest), await readCard()]).toEqual([0, 0, 0])
  expect([
    await accept(stranger, share.shareCode),
    await revoke(owner, stranger),
    await revoke(stranger, stranger),
  ]).toEqual([0, 0, 0])
  expect(await readCard()).not.toBe(0)
})

test("a removed recipient can't join again with any WeChat card, not even with a new account; others stay", async () => {
  const card = { shareType: 'WECHAT', sharee: undefined }
  const [share, unused] = [await create(card), await create(card)]
  expect([await accept(guest, share.shareCode), await accept(stranger, share.shareCode)]).toEqual([0, 0])
  const reportId = (await received(stranger, share)).recipientId
  expect(await codeOf(owner, `share/revoke/${share.id}`, { shareId: share.id, reportId })).toBe(0)
  const { accessToken: newAccount } = await backend.signIn('13912340001')
  const knownCodes = [share, unused, await received(stranger, share)].map(({ shareCode }) => shareCode || 'none')
  for (const code of knownCodes) expect([await accept(stranger, code), await accept(newAccount, code)]).not.toContain(0)
  expect([await getVisibleParts(stranger), await getVisibleParts(newAccount), await getVisibleParts(guest)]).toEqual([
    NOTHING,
    NOTHING,
    EVERYTHING,
  ])
  // The owner can send a card with the new code. Deleting the other share changes the code again.
  const { shareCode } = await listed(unused)
  expect(await accept(newAccount, shareCode)).toBe(0)
  expect(await codeOf(owner, `share/delete/${share.id}`, { shareId: share.id })).toBe(0)
  expect(await accept(stranger, shareCode)).not.toBe(0)
})

describe('an invitation', () => {
  let share: ShareRecord
  let reportId: unknown
  beforeEach(async () => {
    share = await create()
    reportId = (await received(guest, share)).recipientId
  })

  test('can be accepted only by its recipient, who can also use its id instead of the code', async () => {
    for (const token of [stranger, owner]) {
      expect([await accept(token, share.shareCode), await accept(token, share.id)]).not.toContain(0)
    }
    expect(await codeOf(undefined, `share/wxinfo?shareCode=${share.id}`, {})).not.toBe(0)
    expect([await accept(guest, share.id), await accept(guest, share.id)]).toEqual([0, 0])
  })

  test.each([
    ['the recipient deletes the whole share', () => guest, 'delete', false],
    ['another user deletes the share', () => stranger, 'delete', false],
    ['another user revokes the share', () => stranger, 'revoke', true],
    ['the owner deletes the invitation from the list of the recipient', () => owner, 'delete', true],
  ])('refuses the request when %s', async (_, token, path, named) => {
    const body = { shareId: share.id, ...(named && { reportId }) }
    expect(await codeOf(token(), `share/${path}/${share.id}`, body)).not.toBe(0)
    expect([(await received(guest, share)).recipientStatus, (await listed(share)).shareStatus]).toEqual([3, 3])
  })

  test('disappears from the list of a recipient who deletes it, and the owner sees that the share has ended', async () => {
    await accept(guest, share.shareCode)
    expect(await codeOf(guest, `share/delete/${share.id}`, { shareId: share.id, reportId })).toBe(0)
    expect([await received(guest, share), await getVisibleParts(guest)]).toEqual([undefined, NOTHING])
    expect((await listed(share)).shareStatus).toBe(0)
  })

  test("can't be repeated on the same day after the recipient has rejected it three times", async () => {
    expect(await codeOf(guest, `share/delete/${share.id}`, { shareId: share.id, reportId })).toBe(0)
    for (const times of [2, 3]) expect([times, await accept(guest, (await create()).shareCode, 2)]).toEqual([times, 0])
    expect(await create()).toBeNull()
    expect((await create({ shareType: 'WECHAT', sharee: undefined })).shareCode).toBeTruthy()
  })

  test('is replaced when the owner sends it again', async () => {
    const newShare = await create()
    expect([await received(guest, share), await listed(share)]).toEqual([undefined, undefined])
    expect(await accept(guest, newShare.shareCode)).toBe(0)
  })

  test('replaces an earlier share of the same space when it is accepted', async () => {
    await accept(guest, share.shareCode)
    const second = await create({ excludeItems: [{ objectId: FEEDER, objectType: 2 }] })
    await accept(guest, second.shareCode)
    expect(await getVisibleParts(guest)).toEqual({ ...NOTHING, space: true })
  })
})

test.each([
  ['with an unknown mobile number', { sharee: '13911112222' }],
  ['with the owner', { sharee: '13800000001' }],
  ["of another user's space", { petSpaceId: 104 }],
  ['that has already expired', { expireTime: Date.now() - DAY }],
])('refuses a share %s and returns a reason', async (_, more) => {
  const { code, msg } = await call(owner, 'share', {
    petSpaceId: CAT_CORNER,
    shareType: 'ACCOUNT',
    sharee: '13800000003',
    ...more,
  })
  expect(code).not.toBe(0)
  expect(msg).not.toBe('')
})

test('stops a user who tries many mobile numbers to find out which are registered', async () => {
  const shareWith = (sharee: string) =>
    codeOf(owner, 'share', { petSpaceId: CAT_CORNER, shareType: 'ACCOUNT', sharee, expireTime: 0 })
  for (let i = 0; i < 20; i++) expect(await shareWith(`139000000${10 + i}`)).not.toBe(0)
  expect(await shareWith('13800000003')).not.toBe(0)
})

test('limits how many unanswered invitations one user can send to another', async () => {
  const invite = async (place: number) => {
    const { data: petSpaceId } = await call(stranger, 'create', { name: `第${place}个`, catatoryId: 1 })
    return (await call(stranger, 'share', { petSpaceId, shareType: 'ACCOUNT', sharee: '13800000003' })).msg
  }
  const create = async (name: string) => (await call(stranger, 'create', { name, catatoryId: 1 })).msg
  expect(await create('长'.repeat(51))).toBe('内容过长，请删减后再试')
  // Long series of accents are shortened, because they would cover the lines above.
  expect(await create('a' + '\u0301'.repeat(40))).toBe('')
  expect((await call(stranger, 'get-my-all?pageSize=1')).data[0].name).toHaveLength(9)

  const before = (await call(guest, 'received_share/list')).data.length
  for (let place = 1; place <= 20; place++) expect(await invite(place)).toBe('')
  expect(await invite(21)).toBe('对方还没有答复您之前的邀请，请先等一等')
  expect((await call(guest, 'received_share/list')).data).toHaveLength(before + 20)
})
