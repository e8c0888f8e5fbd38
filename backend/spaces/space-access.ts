import type { PetRecord } from '../../app/data/pets/pet'
import { BINDING, SHARE_STATUS } from '../../app/data/general/codes'
import type { ExcludedItem, ShareType } from '../../app/data/spaces/share'
import type { SpaceRecord } from '../../app/data/spaces/space'
import { NOT_POSSIBLE, refuse, isSameId, GONE } from '../core/routes'
import { createSimulatedDevice, type SimulatedDevice } from '../devices/device-simulation'
import { createToken } from '../users/sessions'
import {
  createSampleBindings,
  createSampleDevices,
  createSamplePets,
  createSampleShares,
  createSampleSpaces,
} from './sample-spaces'
import { defineTable, type Id, type Store } from '../core/store'

export type Space = Pick<SpaceRecord, 'id' | 'name' | 'description' | 'catatoryId' | 'spaceTemplateId'> & {
  owner: number
  /** URL of the cover picture. Empty while the owner has chosen none. */
  spaceImag: string
  spaceCartoonImag: string
  /** Users who marked it as a favourite. */
  favouriteOf: number[]
  createTime: number
}

/** These fields are not saved with a pet. They are computed from its category, its breed and its space. */
type DerivedField = 'type' | 'catatoryName' | 'varietyName' | 'spaceId' | 'spaceTemplateId' | 'deviceIds' | 'creator'
export type Pet = Omit<PetRecord, DerivedField> & { owner: number }

export interface Device extends SimulatedDevice {
  id: string
  owner: number
  name: string
  createTime: number
}

export type BoundType = typeof BINDING.PET | typeof BINDING.DEVICE

/**
 * Says in which space a pet or device is. The id consists of the type and id of the pet or device, so that each of them
 * can be in one space only.
 */
export interface Binding {
  id: string
  spaceId: number
  objectType: BoundType
  objectId: Id
}

/** A user who was invited by a share, with their answer. */
export interface Recipient {
  recipientUserId: number
  /** One of `SHARE_STATUS`. */
  acceptStatus: number
  /** True when the recipient left the space, false when the owner removed them. */
  hasLeft?: boolean
  /** True when the recipient has deleted the invitation from their own list. */
  isPutAway?: boolean
}

export interface Share {
  id: number
  petSpaceId: number
  shareType: ShareType
  /**
   * Secret part of the invitation link. Whoever has it can read who invites them to which space. If the share is not
   * addressed to one account, they can also join.
   */
  shareCode: string
  /** Milliseconds since the epoch. Values up to `MAX_NON_DATE_EXPIRY` mean that the share never expires. */
  expireTime: number
  /** Devices of the space that the recipients can't see or operate. */
  excludeItems: ExcludedItem[]
  recipients: Recipient[]
  createTime: number
}
const MAX_NON_DATE_EXPIRY = 10_000
const DAY = 24 * 3_600_000

export const SPACES = defineTable<Space>('spaces', createSampleSpaces)
export const PETS = defineTable<Pet>('pets', createSamplePets)
export const DEVICES = defineTable<Device>('devices', createSampleDevices, {
  upgradeSavedRecord: (device) => ({
    ...device,
    // The time when the device went offline, if its owner has received a notice about that. Earlier versions sent no
    // notices. If the device has been offline for more than a day, the owner already knows and gets no notice any more.
    missedSince: device.missedSince ?? (Date.now() - device.offlineTime < DAY ? 0 : device.offlineTime),
    // Adds default values for properties that the product did not have when the device was saved.
    values: { ...createSimulatedDevice(device.productId, 0).values, ...device.values },
  }),
})
export const SHARES = defineTable<Share>('shares', createSampleShares, {
  upgradeSavedRecord: (share) => ({
    ...share,
    shareType: share.shareType ?? 'ACCOUNT',
    shareCode: share.shareCode ?? createToken('st'),
    createTime: share.createTime ?? Date.now(),
  }),
})
const BINDINGS = defineTable<Binding>('bindings', createSampleBindings)

/**
 * Returns the user ids of all recipients. Use it as a key to find the shares that a user has received:
 * `shares.where(getRecipientIds, userId)`.
 */
export const getRecipientIds = ({ recipients }: Share) => recipients.map((recipient) => recipient.recipientUserId)

export const isExpired = ({ expireTime }: Pick<Share, 'expireTime'>) =>
  expireTime > MAX_NON_DATE_EXPIRY && expireTime < Date.now()

/** Returns the path of the app page for a space. Notices about a pet or device open it. */
export const buildSpacePagePath = (id: Id | null) => (id ? `/pagesG/pet-detail/pet-detail?spaceId=${id}` : undefined)

const sortNewestFirst = (found: Readonly<Space>[]) => found.sort((first, second) => second.id - first.id)

/**
 * Finds spaces, pets and devices, and checks what a user may do with them. Functions named `require…` end the request
 * with an error when the user may not see the record, and those named `requireOwn…` also when the user doesn't own it.
 */
export function createSpaceAccess(store: Store) {
  const spaces = store.open(SPACES)
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const shares = store.open(SHARES)
  const bindings = store.open(BINDINGS)

  const findBinding = (type: BoundType, id: Id) => bindings.get(`${type}-${id}`)

  /** Finds the share that currently gives a user access to another user's space. */
  const findAcceptedShare = (userId: number, spaceId: Id) =>
    shares
      .where('petSpaceId', spaceId)
      .find(
        (share) =>
          !isExpired(share) &&
          share.recipients.some(
            (recipient) => recipient.recipientUserId === userId && recipient.acceptStatus === SHARE_STATUS.ACCEPTED,
          ),
      )

  const canRecipientSee = (share: Share, { objectType, objectId }: Binding) =>
    !share.excludeItems.some((item) => item.objectType === objectType && isSameId(item.objectId, objectId))

  /** Whether a user can see another user's pet or device because its space is shared with them. */
  const isSharedWith = (userId: number, type: BoundType, id: Id) => {
    const binding = findBinding(type, id)
    const share = binding && findAcceptedShare(userId, binding.spaceId)
    return !!share && canRecipientSee(share, binding)
  }

  const access = {
    canRecipientSee,

    /** Returns the id of the space of a pet or device, or null. */
    findSpaceId: (type: BoundType, id: Id) => spaces.get(findBinding(type, id)?.spaceId)?.id ?? null,

    /** Returns a user's own spaces, newest first. */
    getOwnSpaces: (userId: number) => sortNewestFirst(spaces.where('owner', userId)),

    /** Returns a user's own spaces and those that others share with them, newest first. */
    getVisibleSpaces(userId: number) {
      const received = shares.where(getRecipientIds, userId).map(({ petSpaceId }) => petSpaceId)
      const shared = received.flatMap((id) => (findAcceptedShare(userId, id) && spaces.get(id)) ?? [])
      return sortNewestFirst([...new Set([...spaces.where('owner', userId), ...shared])])
    },

    requireSpace(userId: number, id: Id) {
      const space = spaces.get(id)
      return space && (space.owner === userId || findAcceptedShare(userId, id))
        ? space
        : refuse(GONE, '空间不存在或已被删除')
    },
    requireOwnSpace(userId: number, id: Id) {
      const space = access.requireSpace(userId, id)
      return space.owner === userId ? space : refuse(NOT_POSSIBLE, '只有空间主人可以这样做')
    },

    requirePet(userId: number, id: Id) {
      const pet = pets.get(id)
      const canSee = pet?.owner === userId || isSharedWith(userId, BINDING.PET, id)
      return pet && canSee ? pet : refuse(GONE, '宠物不存在或已被删除')
    },
    requireOwnPet(userId: number, id: Id) {
      const pet = access.requirePet(userId, id)
      return pet.owner === userId ? pet : refuse(GONE, '只有宠物主人可以查看和修改')
    },

    /** Returns a device if the user may see and operate it. */
    findDevice(userId: number, id: Id) {
      const device = devices.get(id)
      return device?.owner === userId || isSharedWith(userId, BINDING.DEVICE, id) ? device : undefined
    },
    requireDevice: (userId: number, id: Id) => access.findDevice(userId, id) ?? refuse(GONE, '设备不存在或已解绑'),
    /**
     * Returns the ids of the owner and of all users who may operate the device. They all get its alarms, because any of
     * them may be looking after the animals.
     */
    getDeviceUserIds({ id, owner }: Device) {
      const guests = shares.where('petSpaceId', access.findSpaceId(BINDING.DEVICE, id)).flatMap(getRecipientIds)
      return [...new Set([owner, ...guests.filter((userId) => access.findDevice(userId, id))])]
    },
    requireOwnDevice(userId: number, id: Id) {
      const device = access.requireDevice(userId, id)
      return device.owner === userId ? device : refuse(NOT_POSSIBLE, '只有设备主人可以这样做')
    },

    /** Returns the pets and devices in a space that the user may see. */
    getVisibleBindings(userId: number, space: Space) {
      const isOwner = space.owner === userId
      const share = findAcceptedShare(userId, space.id)
      return (
        bindings
          .where('spaceId', space.id)
          // An update can add a sample binding for a sample pet or device that the owner has removed.
          .filter((binding) => (binding.objectType === BINDING.PET ? pets : devices).get(binding.objectId))
          .filter((binding) => isOwner || (share && canRecipientSee(share, binding)))
      )
    },

    /** Puts a pet or device into a space, and removes it from its previous one. */
    moveToSpace(spaceId: number, objectType: BoundType, objectId: Id) {
      if (objectType === BINDING.DEVICE && access.findSpaceId(objectType, objectId) !== spaceId) {
        // Existing shares exclude the new device, because the owner could not yet decide about it when they were made.
        for (const { id, excludeItems } of shares.where('petSpaceId', spaceId)) {
          const others = excludeItems.filter((item) => !isSameId(item.objectId, objectId))
          shares.update(id, { excludeItems: [...others, { objectType, objectId }] })
        }
      }
      access.removeFromSpace(objectType, objectId)
      return bindings.add({ id: `${objectType}-${objectId}`, spaceId, objectType, objectId })
    },
    removeFromSpace: (type: BoundType, id: Id) => bindings.remove(`${type}-${id}`),

    removeSpace(space: Space) {
      for (const binding of bindings.where('spaceId', space.id)) bindings.remove(binding.id)
      for (const share of shares.where('petSpaceId', space.id)) shares.remove(share.id)
      spaces.remove(space.id)
    },

    /** Removes a user's own spaces and ends their access to shared ones. Used when they delete their account. */
    removeUserFromSpaces(userId: number) {
      for (const space of access.getVisibleSpaces(userId)) {
        if (space.owner === userId) access.removeSpace(space)
        else access.leaveSpace(userId, space.id)
      }
    },

    /** Changes the entry of one recipient in a share. */
    updateRecipient(share: Share, userId: number, changes: Partial<Recipient>) {
      const recipients = share.recipients.map((recipient) =>
        recipient.recipientUserId === userId ? { ...recipient, ...changes } : recipient,
      )
      return shares.update(share.id, { recipients })
    },

    /**
     * Ends a user's access to a shared space because the user wants to leave it. Several shares can give access to the
     * same space, so this ends all of them.
     */
    leaveSpace(userId: number, spaceId: Id) {
      for (let share = findAcceptedShare(userId, spaceId); share; share = findAcceptedShare(userId, spaceId))
        access.updateRecipient(share, userId, { acceptStatus: SHARE_STATUS.REVOKED, hasLeft: true })
    },
  }
  return access
}
