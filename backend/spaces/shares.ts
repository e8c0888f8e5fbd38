import type { Invitation, ReceivedShare, ShareRecord } from '../../app/data/spaces/share'
import { BINDING, SHARE_STATUS } from '../../app/data/general/codes'
import { PET_SPACE_SHARE } from '../../app/services/endpoints/spaces'
import { ACCOUNTS } from '../users/accounts'
import { type RouteModule, type Input, NOT_POSSIBLE, ok, publicRoute, refuse, isSameId, GONE } from '../core/routes'
import {
  createSpaceAccess,
  isExpired,
  getRecipientIds,
  type Recipient,
  type Share,
  SHARES,
  SPACES,
} from './space-access'
import { addNotice } from '../users/notices'
import { createToken } from '../users/sessions'
import { createPhoneBook } from '../users/phone-book'
import { defineTable } from '../core/store'
import { defineDailyLimit, createDailyLimit } from '../core/daily-limit'

/** How many unanswered invitations one user may have sent to another user. */
const MAX_PENDING_INVITATIONS = 20
/**
 * After a user has rejected this many invitations from the same sender in a day, the sender must wait until tomorrow.
 */
const MAX_REJECTIONS_PER_DAY = 3
const REJECTIONS = defineDailyLimit('refusedInvitations')
/** Maximum number of shares that one user can have. There is a limit because the app requests them all at once. */
const MAX_SHARES = 500
/**
 * Contains a record if the share codes of earlier versions were already replaced, so that this happens only once.
 * Earlier versions did not replace the code when an owner removed somebody, who could then come back with an old WeChat
 * card.
 */
const RENEWED_CODES = defineTable<{ id: 'cards' }>('renewedCards')

/** Builds the id that requests use for one recipient of a share. */
const buildRecipientId = (share: Share, { recipientUserId }: Recipient) => `${share.id}-${recipientUserId}`

/**
 * Returns one status for the whole share, although each recipient has their own: accepted if anybody has accepted, else
 * pending, else rejected. Many people can use the same WeChat card, so it doesn't become revoked when one of them
 * leaves.
 */
function getShareStatus({ shareType, recipients }: Share) {
  const { ACCEPTED, PENDING, REJECTED, REVOKED } = SHARE_STATUS
  const counted = recipients.filter(({ hasLeft }) => shareType === 'ACCOUNT' || !hasLeft)
  const found = [ACCEPTED, PENDING, REJECTED, REVOKED].find((status) =>
    counted.some((recipient) => recipient.acceptStatus === status),
  )
  return found ?? PENDING
}

/**
 * Routes to share a space with other users, to answer invitations and to end a share. What recipients may see and do is
 * decided in `space-access.ts`.
 */
export const shares: RouteModule = ({ api, store }) => {
  const table = store.open(SHARES)
  const spaces = store.open(SPACES)
  const accounts = store.open(ACCOUNTS)
  const access = createSpaceAccess(store)
  const phoneBook = createPhoneBook(store)
  const rejections = createDailyLimit(store, REJECTIONS, MAX_REJECTIONS_PER_DAY)
  const buildPairId = (ownerId: number, receiverId: number) => `${ownerId}-${receiverId}`

  const getSpace = (share: Share) => spaces.get(share.petSpaceId)!
  const getOwner = (share: Share) => accounts.get(getSpace(share).owner)!
  const findRecipient = (share: Share, userId: number) =>
    share.recipients.find((recipient) => recipient.recipientUserId === userId)

  /**
   * Makes all WeChat cards for a space invalid. Needed when the owner removes somebody: anybody with a card can join,
   * so that person could come back, even with a new account.
   */
  function renewShareCodes({ petSpaceId }: Share) {
    for (const { id, shareType } of table.where('petSpaceId', petSpaceId))
      if (shareType === 'WECHAT') table.update(id, { shareCode: createToken('st') })
  }
  const renewedCodes = store.open(RENEWED_CODES)
  if (!renewedCodes.get('cards')) {
    const wasRemovedByOwner = ({ acceptStatus, hasLeft }: Recipient) =>
      acceptStatus === SHARE_STATUS.REVOKED && !hasLeft
    table.filter(({ recipients }) => recipients.some(wasRemovedByOwner)).forEach(renewShareCodes)
    renewedCodes.add({ id: 'cards' })
  }

  function toShareRecord(share: Share): ShareRecord {
    const { id, petSpaceId, shareType, shareCode, expireTime, createTime, excludeItems, recipients } = share
    return {
      id,
      petSpaceId,
      shareType,
      shareCode,
      shareStatus: getShareStatus(share),
      expireTime,
      createTime,
      excludeItems,
      shareeUsers: recipients.map((recipient) => recipient.recipientUserId),
      recipients: recipients.map((recipient) => {
        const account = accounts.get(recipient.recipientUserId)
        return {
          id: buildRecipientId(share, recipient),
          recipientUserId: recipient.recipientUserId,
          recipientUserName: account?.nickname,
          recipientAvatar: account?.avatar,
          acceptStatus: recipient.acceptStatus,
        }
      }),
    }
  }

  function toInvitation(share: Share): Invitation {
    const { nickname, avatar } = getOwner(share)
    const { id, name } = getSpace(share)
    return { shareId: share.id, sharerUserName: nickname, sharerAvatar: avatar, spaceId: id, spaceName: name }
  }

  const toReceivedShare = (share: Share, recipient: Recipient): ReceivedShare => ({
    ...toInvitation(share),
    // The code is only needed to answer an invitation. If the owner removed this user later, they could use it to join
    // again.
    shareCode: recipient.acceptStatus === SHARE_STATUS.PENDING ? share.shareCode : '',
    expireTime: share.expireTime,
    createTime: share.createTime,
    recipientStatus: recipient.acceptStatus,
    // Not the status of the whole share, because the user may not know how other recipients have answered.
    shareStatus: recipient.acceptStatus,
    recipientId: buildRecipientId(share, recipient),
  })

  /**
   * Whether the space of a share exists. An update of the backend can add sample shares for a sample space that its
   * owner has deleted.
   */
  const hasSpace = (share: Share | undefined): share is Share => !!spaces.get(share?.petSpaceId)
  const findShareByCode = (code: string) => table.where('shareCode', code).find(hasSpace)

  /** Returns the share that a request names. Refuses if the user is neither the owner of the space nor a recipient. */
  function requireShare(userId: number, input: Input) {
    const share = table.get(input.text('id') || input.text('shareId'))
    const isParty = hasSpace(share) && (getSpace(share).owner === userId || findRecipient(share, userId))
    return isParty ? share : refuse(GONE, '分享不存在或已被删除')
  }
  function requireOwnShare(userId: number, input: Input) {
    const share = requireShare(userId, input)
    return getSpace(share).owner === userId ? share : refuse(NOT_POSSIBLE, '只有空间主人可以这样做')
  }

  /** Reads from a request when a share expires and which devices it excludes. */
  function readExpiryAndExcludedDevices(input: Input) {
    const expireTime = input.number('expireTime') ?? 0
    if (isExpired({ expireTime })) refuse(NOT_POSSIBLE, '有效期已经过去，请重新选择')
    const devices = input.objectList('excludeItems').map(({ objectId }) => String(objectId))
    return { expireTime, excludeItems: devices.map((objectId) => ({ objectId, objectType: BINDING.DEVICE })) }
  }

  api.get(PET_SPACE_SHARE.LIST, ({ user }) =>
    ok(access.getOwnSpaces(user.id).flatMap((space) => table.where('petSpaceId', space.id).map(toShareRecord))),
  )

  api.get(PET_SPACE_SHARE.RECEIVED_LIST, ({ user }) => {
    const received = table.where(getRecipientIds, user.id).flatMap((share) => {
      const recipient = hasSpace(share) && findRecipient(share, user.id)
      return recipient && !recipient.isPutAway ? toReceivedShare(share, recipient) : []
    })
    return ok(received.reverse())
  })

  function requireInvitedAccount(senderId: number, mobile: string) {
    if (!mobile) refuse(NOT_POSSIBLE, '请输入手机号')
    if (phoneBook.hasSearchedTooOften(senderId))
      refuse(NOT_POSSIBLE, '今天输错手机号的次数太多，请明天再试，或改用微信分享')
    return (
      phoneBook.findAccountByMobile(senderId, mobile) ??
      refuse(NOT_POSSIBLE, '这个手机号还没有注册，请对方先登录一次，或改用微信分享')
    )
  }

  api.post(PET_SPACE_SHARE.CREATE, ({ user, input }) => {
    const space = access.requireOwnSpace(user.id, input.text('petSpaceId'))
    const isWechatShare = input.text('shareType') === 'WECHAT'
    const terms = readExpiryAndExcludedDevices(input)
    const existingShares = access.getOwnSpaces(user.id).flatMap(({ id }) => table.where('petSpaceId', id))
    if (existingShares.length >= MAX_SHARES) refuse(NOT_POSSIBLE, `最多有${MAX_SHARES}个分享，请先删除不再需要的`)
    const recipients: Recipient[] = []
    if (!isWechatShare) {
      const receiver = requireInvitedAccount(user.id, input.text('sharee'))
      if (receiver.id === user.id) refuse(NOT_POSSIBLE, '不能分享给自己')
      if (rejections.isLimitReached(buildPairId(user.id, receiver.id)))
        refuse(NOT_POSSIBLE, '今天不能再邀请对方了，请明天再试')
      // Replaces an unanswered invitation to the same space. The app may send an invitation twice because the first
      // reply was lost.
      for (const earlier of table.where('petSpaceId', space.id)) {
        if (findRecipient(earlier, receiver.id)?.acceptStatus === SHARE_STATUS.PENDING) table.remove(earlier.id)
      }
      const isPending = (share: Share) =>
        hasSpace(share) &&
        getSpace(share).owner === user.id &&
        findRecipient(share, receiver.id)?.acceptStatus === SHARE_STATUS.PENDING
      const waiting = table.where(getRecipientIds, receiver.id).filter(isPending)
      if (waiting.length >= MAX_PENDING_INVITATIONS) refuse(NOT_POSSIBLE, '对方还没有答复您之前的邀请，请先等一等')
      recipients.push({ recipientUserId: receiver.id, acceptStatus: SHARE_STATUS.PENDING })
      addNotice(
        store,
        receiver.id,
        `${user.nickname}邀请您加入空间`,
        `在「我的分享」中可以接受「${space.name}」的邀请。`,
        '/pagesB/user/family/family?tab=2',
        { by: user.id },
      )
    }
    const share = table.add({
      ...terms,
      petSpaceId: space.id,
      shareType: isWechatShare ? 'WECHAT' : 'ACCOUNT',
      shareCode: createToken('st'),
      recipients,
      createTime: Date.now(),
    })
    return ok(toShareRecord(share))
  })

  api.post(PET_SPACE_SHARE.EDIT, ({ user, input }) => {
    table.update(requireOwnShare(user.id, input).id, readExpiryAndExcludedDevices(input))
    return ok(true)
  })

  api.post(`${PET_SPACE_SHARE.INFO}/:id`, ({ user, input }) => {
    const share = requireOwnShare(user.id, input)
    const devices = access
      .getVisibleBindings(user.id, getSpace(share))
      .filter((binding) => binding.objectType === BINDING.DEVICE && access.canRecipientSee(share, binding))
    return ok({ devices: devices.map((binding) => ({ deviceId: binding.objectId })) })
  })

  // ---- The receiving end ------------------------------------------------------------------------------------------

  api.post(PET_SPACE_SHARE.WX_INFO, publicRoute, ({ input }) => {
    const share = findShareByCode(input.text('shareCode')) ?? refuse(NOT_POSSIBLE, '邀请已失效，请让对方重新分享')
    if (isExpired(share)) refuse(GONE, '分享已过期')
    if (getShareStatus(share) === SHARE_STATUS.REVOKED) refuse(NOT_POSSIBLE, '对方已取消这次分享')
    return ok(toInvitation(share))
  })

  /**
   * Finds an invitation by its secret code, or by its id. The id works only for the recipients, because it can be
   * guessed.
   */
  function findInvitation(userId: number, code: string) {
    const shareWithId = table.get(code)
    return (
      findShareByCode(code) ?? (hasSpace(shareWithId) && findRecipient(shareWithId, userId) ? shareWithId : undefined)
    )
  }

  api.post(`${PET_SPACE_SHARE.ACCEPT}/:code`, ({ user, input }) => {
    const share = findInvitation(user.id, input.text('code')) ?? refuse(GONE, '邀请不存在或已被删除')
    const recipient = findRecipient(share, user.id)
    const owner = getOwner(share)
    const answer = input.number('type') === SHARE_STATUS.REJECTED ? SHARE_STATUS.REJECTED : SHARE_STATUS.ACCEPTED
    if (owner.id === user.id) refuse(NOT_POSSIBLE, '这是您自己的空间')
    if (!recipient && share.shareType === 'ACCOUNT') refuse(NOT_POSSIBLE, '这份邀请是发给别人的')
    // The app may send the same answer again because the first reply was lost.
    if (recipient?.acceptStatus === answer) return ok(true)
    const isOpen = recipient
      ? recipient.acceptStatus === SHARE_STATUS.PENDING
      : getShareStatus(share) !== SHARE_STATUS.REVOKED
    if (isExpired(share) || !isOpen) refuse(NOT_POSSIBLE, '邀请已失效，请让对方重新分享')

    if (answer === SHARE_STATUS.REJECTED) rejections.addToCount(buildPairId(owner.id, user.id))
    // The new share replaces earlier ones, which may expire at another time or exclude other devices.
    if (answer === SHARE_STATUS.ACCEPTED) access.leaveSpace(user.id, share.petSpaceId)
    if (recipient) access.updateRecipient(share, user.id, { acceptStatus: answer })
    else
      table.update(share.id, { recipients: [...share.recipients, { recipientUserId: user.id, acceptStatus: answer }] })
    if (answer === SHARE_STATUS.ACCEPTED) {
      const { name } = getSpace(share)
      const content = `现在${user.nickname}也能看到「${name}」，并操作您分享的设备。`
      addNotice(store, owner.id, `${user.nickname}接受了空间分享`, content, '/pagesB/user/family/family', {
        by: user.id,
      })
    }
    return ok(true)
  })

  /**
   * Returns the recipient that a request names. The owner of the space can change every recipient, other users only
   * themselves.
   */
  function requireRecipient(userId: number, share: Share, input: Input) {
    const recipient = share.recipients.find((entry) => isSameId(buildRecipientId(share, entry), input.text('reportId')))
    const canChange = recipient?.recipientUserId === userId || getSpace(share).owner === userId
    return recipient && canChange ? recipient : refuse(NOT_POSSIBLE, '没有找到这位成员')
  }

  api.post(`${PET_SPACE_SHARE.REVOKE}/:id`, ({ user, input }) => {
    const share = requireShare(user.id, input)
    const { recipientUserId, acceptStatus } = requireRecipient(user.id, share, input)
    const { REVOKED, ACCEPTED } = SHARE_STATUS
    const hasLeft = recipientUserId === user.id
    // Changes nothing if the owner has already removed this user, because `hasLeft` must stay false then.
    if (acceptStatus !== REVOKED) access.updateRecipient(share, recipientUserId, { acceptStatus: REVOKED, hasLeft })
    if (acceptStatus === ACCEPTED && !hasLeft) renewShareCodes(share)
    return ok(true)
  })

  api.post(`${PET_SPACE_SHARE.DELETE}/:id`, ({ user, input }) => {
    if (!input.has('reportId')) {
      const share = requireOwnShare(user.id, input)
      table.remove(share.id)
      if (getShareStatus(share) === SHARE_STATUS.ACCEPTED && !isExpired(share)) renewShareCodes(share)
      return ok(true)
    }
    const share = requireShare(user.id, input)
    const { recipientUserId, acceptStatus, hasLeft } = requireRecipient(user.id, share, input)
    if (recipientUserId !== user.id) refuse(NOT_POSSIBLE, '只能删除自己收到的邀请')
    const { PENDING, ACCEPTED, REJECTED, REVOKED } = SHARE_STATUS
    if (acceptStatus === PENDING) rejections.addToCount(buildPairId(getSpace(share).owner, user.id))
    const newStatus = { [PENDING]: REJECTED, [ACCEPTED]: REVOKED }[acceptStatus] ?? acceptStatus
    access.updateRecipient(share, user.id, {
      acceptStatus: newStatus,
      hasLeft: hasLeft || acceptStatus === ACCEPTED,
      isPutAway: true,
    })
    return ok(true)
  })
}
