import type { Invitation, ReceivedShare, ShareRecord } from '../../app/data/spaces/share'
import { BINDING, SHARE_STATUS } from '../../app/data/general/codes'
import { PET_SPACE_SHARE } from '../../app/services/endpoints/spaces'
import { ACCOUNTS } from '../users/accounts'
import { type Area, type Input, NOT_POSSIBLE, ok, open, refuse, sameId, GONE } from '../core/area'
import { homesOf, isOver, RECEIVERS, type Recipient, type Share, SHARES, SPACES } from './homes'
import { notify } from '../users/notices'
import { newToken } from '../users/sessions'
import { phoneBookOf } from '../users/phone-book'
import { defineTable } from '../core/store'
import { defineTries, triesOf } from '../core/tries'

/** Invitations from one user to another that nobody has answered. */
const MOST_WAITING = 20
/** After so many refusals in a day, who was refused invites the same user no more until tomorrow. */
const MOST_REFUSALS = 3
const REFUSALS = defineTries('refusedInvitations')
/** Of one user: the phone gets the whole list. */
const MOST = 500
/** Earlier versions let people who had been sent away come back by old cards. A record here: those are renewed. */
const RENEWED = defineTable<{ id: 'cards' }>('renewedCards')

/** The id that the app has for one recipient's entry in a share. */
const entryId = (share: Share, { recipientUserId }: Recipient) => `${share.id}-${recipientUserId}`

/**
 * A share has the status of the recipient who has got furthest. On a card for WeChat those who have left don't count:
 * it stays open for others.
 */
function statusOf({ shareType, recipients }: Share) {
  const { ACCEPTED, PENDING, REJECTED, REVOKED } = SHARE_STATUS
  const counted = recipients.filter(({ hasLeft }) => shareType === 'ACCOUNT' || !hasLeft)
  const found = [ACCEPTED, PENDING, REJECTED, REVOKED].find((status) =>
    counted.some((one) => one.acceptStatus === status),
  )
  return found ?? PENDING
}

/** Letting others into a space, and taking that back. What they may then see and do stands in `homes.ts`. */
export const shares: Area = ({ api, store }) => {
  const all = store.open(SHARES)
  const spaces = store.open(SPACES)
  const accounts = store.open(ACCOUNTS)
  const homes = homesOf(store)
  const phoneBook = phoneBookOf(store)
  const refusals = triesOf(store, REFUSALS, MOST_REFUSALS)
  const pairOf = (ownerId: number, receiverId: number) => `${ownerId}-${receiverId}`

  const spaceOf = (share: Share) => spaces.get(share.petSpaceId)!
  const ownerOf = (share: Share) => accounts.get(spaceOf(share).owner)!
  const entryOf = (share: Share, userId: number) => share.recipients.find((one) => one.recipientUserId === userId)

  /** Whom the owner has sent away comes back by no card: those let in anybody, also under another number. */
  function renewCards({ petSpaceId }: Share) {
    for (const { id, shareType } of all.where('petSpaceId', petSpaceId))
      if (shareType === 'WECHAT') all.update(id, { shareCode: newToken('st') })
  }
  const renewed = store.open(RENEWED)
  if (!renewed.get('cards')) {
    const isAway = ({ acceptStatus, hasLeft }: Recipient) => acceptStatus === SHARE_STATUS.REVOKED && !hasLeft
    all.filter(({ recipients }) => recipients.some(isAway)).forEach(renewCards)
    renewed.add({ id: 'cards' })
  }

  function recordOf(share: Share): ShareRecord {
    const { id, petSpaceId, shareType, shareCode, expireTime, createTime, excludeItems, recipients } = share
    return {
      id,
      petSpaceId,
      shareType,
      shareCode,
      shareStatus: statusOf(share),
      expireTime,
      createTime,
      excludeItems,
      shareeUsers: recipients.map((one) => one.recipientUserId),
      recipients: recipients.map((one) => {
        const account = accounts.get(one.recipientUserId)
        return {
          id: entryId(share, one),
          recipientUserId: one.recipientUserId,
          recipientUserName: account?.nickname,
          recipientAvatar: account?.avatar,
          acceptStatus: one.acceptStatus,
        }
      }),
    }
  }

  function invitationOf(share: Share): Invitation {
    const { nickname, avatar } = ownerOf(share)
    const { id, name } = spaceOf(share)
    return { shareId: share.id, sharerUserName: nickname, sharerAvatar: avatar, spaceId: id, spaceName: name }
  }

  const receivedOf = (share: Share, entry: Recipient): ReceivedShare => ({
    ...invitationOf(share),
    // Who has answered needs it no more, and may not be welcome any longer.
    shareCode: entry.acceptStatus === SHARE_STATUS.PENDING ? share.shareCode : '',
    expireTime: share.expireTime,
    createTime: share.createTime,
    recipientStatus: entry.acceptStatus,
    // How others have answered is not told.
    shareStatus: entry.acceptStatus,
    recipientId: entryId(share, entry),
  })

  /** New sample content may name a space that its owner removed long ago. */
  const hasSpace = (share: Share | undefined): share is Share => !!spaces.get(share?.petSpaceId)
  const findByCode = (code: string) => all.where('shareCode', code).find(hasSpace)

  /** The share that a call names, when its owner or a recipient asks. */
  function shareIn(userId: number, input: Input) {
    const share = all.get(input.text('id') || input.text('shareId'))
    const isParty = hasSpace(share) && (spaceOf(share).owner === userId || entryOf(share, userId))
    return isParty ? share : refuse(GONE, '分享不存在或已被删除')
  }
  function ownShare(userId: number, input: Input) {
    const share = shareIn(userId, input)
    return spaceOf(share).owner === userId ? share : refuse(NOT_POSSIBLE, '只有空间主人可以这样做')
  }

  /** How long, and without which devices. */
  function termsIn(input: Input) {
    const expireTime = input.number('expireTime') ?? 0
    if (isOver({ expireTime })) refuse(NOT_POSSIBLE, '有效期已经过去，请重新选择')
    const devices = input.records('excludeItems').map(({ objectId }) => String(objectId))
    return { expireTime, excludeItems: devices.map((objectId) => ({ objectId, objectType: BINDING.DEVICE })) }
  }

  api.get(PET_SPACE_SHARE.LIST, ({ user }) =>
    ok(homes.spacesOf(user.id).flatMap((space) => all.where('petSpaceId', space.id).map(recordOf))),
  )

  api.get(PET_SPACE_SHARE.RECEIVED_LIST, ({ user }) => {
    const received = all.where(RECEIVERS, user.id).flatMap((share) => {
      const entry = hasSpace(share) && entryOf(share, user.id)
      return entry && !entry.isPutAway ? receivedOf(share, entry) : []
    })
    return ok(received.reverse())
  })

  function accountFor(userId: number, mobile: string) {
    if (!mobile) refuse(NOT_POSSIBLE, '请输入手机号')
    if (phoneBook.isClosedTo(userId)) refuse(NOT_POSSIBLE, '今天输错手机号的次数太多，请明天再试，或改用微信分享')
    return (
      phoneBook.find(userId, mobile) ?? refuse(NOT_POSSIBLE, '这个手机号还没有注册，请对方先登录一次，或改用微信分享')
    )
  }

  api.post(PET_SPACE_SHARE.CREATE, ({ user, input }) => {
    const space = homes.ownSpace(user.id, input.text('petSpaceId'))
    const isForAnyone = input.text('shareType') === 'WECHAT'
    const terms = termsIn(input)
    const before = homes.spacesOf(user.id).flatMap(({ id }) => all.where('petSpaceId', id))
    if (before.length >= MOST) refuse(NOT_POSSIBLE, `最多有${MOST}个分享，请先删除不再需要的`)
    const recipients: Recipient[] = []
    if (!isForAnyone) {
      const receiver = accountFor(user.id, input.text('sharee'))
      if (receiver.id === user.id) refuse(NOT_POSSIBLE, '不能分享给自己')
      if (refusals.areUsedUp(pairOf(user.id, receiver.id))) refuse(NOT_POSSIBLE, '今天不能再邀请对方了，请明天再试')
      // Sent again, perhaps because the answer got lost: one invitation is enough.
      for (const earlier of all.where('petSpaceId', space.id)) {
        if (entryOf(earlier, receiver.id)?.acceptStatus === SHARE_STATUS.PENDING) all.remove(earlier.id)
      }
      const isWaiting = (share: Share) =>
        hasSpace(share) &&
        spaceOf(share).owner === user.id &&
        entryOf(share, receiver.id)?.acceptStatus === SHARE_STATUS.PENDING
      const waiting = all.where(RECEIVERS, receiver.id).filter(isWaiting)
      if (waiting.length >= MOST_WAITING) refuse(NOT_POSSIBLE, '对方还没有答复您之前的邀请，请先等一等')
      recipients.push({ recipientUserId: receiver.id, acceptStatus: SHARE_STATUS.PENDING })
      notify(
        store,
        receiver.id,
        `${user.nickname}邀请您加入空间`,
        `在「我的分享」中可以接受「${space.name}」的邀请。`,
        '/pagesB/user/family/family?tab=2',
        { by: user.id },
      )
    }
    const share = all.add({
      ...terms,
      petSpaceId: space.id,
      shareType: isForAnyone ? 'WECHAT' : 'ACCOUNT',
      shareCode: newToken('st'),
      recipients,
      createTime: Date.now(),
    })
    return ok(recordOf(share))
  })

  api.post(PET_SPACE_SHARE.EDIT, ({ user, input }) => {
    all.update(ownShare(user.id, input).id, termsIn(input))
    return ok(true)
  })

  api.post(`${PET_SPACE_SHARE.INFO}/:id`, ({ user, input }) => {
    const share = ownShare(user.id, input)
    const devices = homes
      .bindingsFor(user.id, spaceOf(share))
      .filter((one) => one.objectType === BINDING.DEVICE && homes.grants(share, one))
    return ok({ devices: devices.map((one) => ({ deviceId: one.objectId })) })
  })

  // ---- The receiving end ------------------------------------------------------------------------------------------

  api.post(PET_SPACE_SHARE.WX_INFO, open, ({ input }) => {
    const share = findByCode(input.text('shareCode')) ?? refuse(NOT_POSSIBLE, '邀请已失效，请让对方重新分享')
    if (isOver(share)) refuse(GONE, '分享已过期')
    if (statusOf(share) === SHARE_STATUS.REVOKED) refuse(NOT_POSSIBLE, '对方已取消这次分享')
    return ok(invitationOf(share))
  })

  /** By its code for whoever has it; by its number only for the user it is addressed to. */
  function invitationFor(userId: number, code: string) {
    const numbered = all.get(code)
    return findByCode(code) ?? (hasSpace(numbered) && entryOf(numbered, userId) ? numbered : undefined)
  }

  api.post(`${PET_SPACE_SHARE.ACCEPT}/:code`, ({ user, input }) => {
    const share = invitationFor(user.id, input.text('code')) ?? refuse(GONE, '邀请不存在或已被删除')
    const entry = entryOf(share, user.id)
    const owner = ownerOf(share)
    const answer = input.number('type') === SHARE_STATUS.REJECTED ? SHARE_STATUS.REJECTED : SHARE_STATUS.ACCEPTED
    if (owner.id === user.id) refuse(NOT_POSSIBLE, '这是您自己的空间')
    if (!entry && share.shareType === 'ACCOUNT') refuse(NOT_POSSIBLE, '这份邀请是发给别人的')
    // The answer got lost, and the user has tried again.
    if (entry?.acceptStatus === answer) return ok(true)
    const isOpen = entry ? entry.acceptStatus === SHARE_STATUS.PENDING : statusOf(share) !== SHARE_STATUS.REVOKED
    if (isOver(share) || !isOpen) refuse(NOT_POSSIBLE, '邀请已失效，请让对方重新分享')

    if (answer === SHARE_STATUS.REJECTED) refusals.count(pairOf(owner.id, user.id))
    // What was agreed last holds.
    if (answer === SHARE_STATUS.ACCEPTED) homes.leave(user.id, share.petSpaceId)
    if (entry) homes.changeRecipient(share, user.id, { acceptStatus: answer })
    else all.update(share.id, { recipients: [...share.recipients, { recipientUserId: user.id, acceptStatus: answer }] })
    if (answer === SHARE_STATUS.ACCEPTED) {
      const { name } = spaceOf(share)
      const content = `现在${user.nickname}也能看到「${name}」，并操作您分享的设备。`
      notify(store, owner.id, `${user.nickname}接受了空间分享`, content, '/pagesB/user/family/family', {
        by: user.id,
      })
    }
    return ok(true)
  })

  /** The entry that a call names: the owner may end anybody's, a receiver their own. */
  function entryIn(userId: number, share: Share, input: Input) {
    const entry = share.recipients.find((one) => sameId(entryId(share, one), input.text('reportId')))
    const mayChange = entry?.recipientUserId === userId || spaceOf(share).owner === userId
    return entry && mayChange ? entry : refuse(NOT_POSSIBLE, '没有找到这位成员')
  }

  api.post(`${PET_SPACE_SHARE.REVOKE}/:id`, ({ user, input }) => {
    const share = shareIn(user.id, input)
    const { recipientUserId, acceptStatus } = entryIn(user.id, share, input)
    const { REVOKED, ACCEPTED } = SHARE_STATUS
    const hasLeft = recipientUserId === user.id
    // Who was sent away can't make it their own leaving.
    if (acceptStatus !== REVOKED) homes.changeRecipient(share, recipientUserId, { acceptStatus: REVOKED, hasLeft })
    if (acceptStatus === ACCEPTED && !hasLeft) renewCards(share)
    return ok(true)
  })

  api.post(`${PET_SPACE_SHARE.DELETE}/:id`, ({ user, input }) => {
    if (!input.has('reportId')) {
      const share = ownShare(user.id, input)
      all.remove(share.id)
      if (statusOf(share) === SHARE_STATUS.ACCEPTED && !isOver(share)) renewCards(share)
      return ok(true)
    }
    const share = shareIn(user.id, input)
    const { recipientUserId, acceptStatus, hasLeft } = entryIn(user.id, share, input)
    if (recipientUserId !== user.id) refuse(NOT_POSSIBLE, '只能删除自己收到的邀请')
    const { PENDING, ACCEPTED, REJECTED, REVOKED } = SHARE_STATUS
    if (acceptStatus === PENDING) refusals.count(pairOf(spaceOf(share).owner, user.id))
    const after = { [PENDING]: REJECTED, [ACCEPTED]: REVOKED }[acceptStatus] ?? acceptStatus
    homes.changeRecipient(share, user.id, {
      acceptStatus: after,
      hasLeft: hasLeft || acceptStatus === ACCEPTED,
      isPutAway: true,
    })
    return ok(true)
  })
}
