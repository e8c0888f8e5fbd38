import type { PetRecord } from '../../app/data/pets/pet'
import { BINDING, SHARE_STATUS } from '../../app/data/general/codes'
import type { ShareItem, ShareType } from '../../app/data/spaces/share'
import type { SpaceRecord } from '../../app/data/spaces/space'
import { NOT_POSSIBLE, refuse, sameId, GONE } from '../core/area'
import { newDevice, type SimulatedDevice } from '../devices/device-simulation'
import { newToken } from '../users/sessions'
import { sampleBindings, sampleDevices, samplePets, sampleShares, sampleSpaces } from './sample-homes'
import { defineTable, type Id, type Store } from '../core/store'

export type Space = Pick<SpaceRecord, 'id' | 'name' | 'description' | 'catatoryId' | 'spaceTemplateId'> & {
  owner: number
  /** Empty while the owner has chosen no cover. */
  spaceImag: string
  spaceCartoonImag: string
  /** Users who marked it as a favourite. */
  favouriteOf: number[]
  createTime: number
}

/** What can be told from a pet's category, its breed and where it lives is not kept with it. */
type Derived = 'type' | 'catatoryName' | 'varietyName' | 'spaceId' | 'spaceTemplateId' | 'deviceIds' | 'creator'
export type Pet = Omit<PetRecord, Derived> & { owner: number }

export interface Device extends SimulatedDevice {
  id: string
  owner: number
  name: string
  createTime: number
}

export type Resident = typeof BINDING.PET | typeof BINDING.DEVICE

/** The one place that knows where a pet or device lives. Its id is made of what lives there, so nothing lives twice. */
export interface Binding {
  id: string
  spaceId: number
  objectType: Resident
  objectId: Id
}

/** One user's answer to a share. */
export interface Recipient {
  recipientUserId: number
  /** One of `SHARE_STATUS`. */
  acceptStatus: number
  /** It was not the owner who ended it. */
  hasLeft?: boolean
  /** The user no longer wants to see it in their list. */
  isPutAway?: boolean
}

export interface Share {
  id: number
  petSpaceId: number
  shareType: ShareType
  /** Whoever knows it can read who invites them where, and join by a share that is nobody's in particular. */
  shareCode: string
  /** Milliseconds since the epoch; up to `FOREVER` it is no date. */
  expireTime: number
  /** Devices of the space that are withheld from the receivers. */
  excludeItems: ShareItem[]
  recipients: Recipient[]
  createTime: number
}
const FOREVER = 10_000
const DAY = 24 * 3_600_000

export const SPACES = defineTable<Space>('spaces', sampleSpaces)
export const PETS = defineTable<Pet>('pets', samplePets)
export const DEVICES = defineTable<Device>('devices', sampleDevices, {
  upgrade: (device) => ({
    ...device,
    // Whoever had a device offline for long before anybody was told of it knows.
    missedSince: device.missedSince ?? (Date.now() - device.offlineTime < DAY ? 0 : device.offlineTime),
    // A product may have learned something since.
    values: { ...newDevice(device.productId, 0).values, ...device.values },
  }),
})
export const SHARES = defineTable<Share>('shares', sampleShares, {
  upgrade: (share) => ({
    ...share,
    shareType: share.shareType ?? 'ACCOUNT',
    shareCode: share.shareCode ?? newToken('st'),
    createTime: share.createTime ?? Date.now(),
  }),
})
const BINDINGS = defineTable<Binding>('bindings', sampleBindings)

/** To ask `SHARES` for those that a user has received. */
export const RECEIVERS = ({ recipients }: Share) => recipients.map((one) => one.recipientUserId)

export const isOver = ({ expireTime }: Pick<Share, 'expireTime'>) => expireTime > FOREVER && expireTime < Date.now()

/** For a notice about something that lives there. */
export const pageOfSpace = (id: Id | null) => (id ? `/pagesG/pet-detail/pet-detail?spaceId=${id}` : undefined)

const newestFirst = (found: Readonly<Space>[]) => found.sort((one, other) => other.id - one.id)

/** Who lives where, and who may see and change it. */
export function homesOf(store: Store) {
  const spaces = store.open(SPACES)
  const pets = store.open(PETS)
  const devices = store.open(DEVICES)
  const shares = store.open(SHARES)
  const bindings = store.open(BINDINGS)

  const bindingOf = (type: Resident, id: Id) => bindings.get(`${type}-${id}`)

  /** The share that lets a user into somebody else's space. */
  const shareFor = (userId: number, spaceId: Id) =>
    shares
      .where('petSpaceId', spaceId)
      .find(
        (share) =>
          !isOver(share) &&
          share.recipients.some((one) => one.recipientUserId === userId && one.acceptStatus === SHARE_STATUS.ACCEPTED),
      )

  /** Whether a share shows the receivers something that lives in its space. */
  const grants = (share: Share, { objectType, objectId }: Binding) =>
    !share.excludeItems.some((item) => item.objectType === objectType && sameId(item.objectId, objectId))

  /** Something of somebody else's that a share lets the user see. */
  const isShared = (userId: number, type: Resident, id: Id) => {
    const binding = bindingOf(type, id)
    const share = binding && shareFor(userId, binding.spaceId)
    return !!share && grants(share, binding)
  }

  const homes = {
    grants,

    /** The space where a pet or device lives. */
    spaceIdOf: (type: Resident, id: Id) => spaces.get(bindingOf(type, id)?.spaceId)?.id ?? null,

    /** A user's own spaces, newest first. */
    spacesOf: (userId: number) => newestFirst(spaces.where('owner', userId)),

    /** The same with those that others share with the user. */
    spacesFor(userId: number) {
      const received = shares.where(RECEIVERS, userId).map(({ petSpaceId }) => petSpaceId)
      const shared = received.flatMap((id) => (shareFor(userId, id) && spaces.get(id)) ?? [])
      return newestFirst([...new Set([...spaces.where('owner', userId), ...shared])])
    },

    space(userId: number, id: Id) {
      const space = spaces.get(id)
      return space && (space.owner === userId || shareFor(userId, id)) ? space : refuse(GONE, '空间不存在或已被删除')
    },
    ownSpace(userId: number, id: Id) {
      const space = homes.space(userId, id)
      return space.owner === userId ? space : refuse(NOT_POSSIBLE, '只有空间主人可以这样做')
    },

    pet(userId: number, id: Id) {
      const pet = pets.get(id)
      const mayLook = pet?.owner === userId || isShared(userId, BINDING.PET, id)
      return pet && mayLook ? pet : refuse(GONE, '宠物不存在或已被删除')
    },
    ownPet(userId: number, id: Id) {
      const pet = homes.pet(userId, id)
      return pet.owner === userId ? pet : refuse(GONE, '只有宠物主人可以查看和修改')
    },

    /** A device that the user may see and operate, or undefined. */
    findDevice(userId: number, id: Id) {
      const device = devices.get(id)
      return device?.owner === userId || isShared(userId, BINDING.DEVICE, id) ? device : undefined
    },
    device: (userId: number, id: Id) => homes.findDevice(userId, id) ?? refuse(GONE, '设备不存在或已解绑'),
    /** Everybody who may see and operate a device: whoever looks after the animals has to hear of it. */
    peopleOf({ id, owner }: Device) {
      const guests = shares.where('petSpaceId', homes.spaceIdOf(BINDING.DEVICE, id)).flatMap(RECEIVERS)
      return [...new Set([owner, ...guests.filter((userId) => homes.findDevice(userId, id))])]
    },
    ownDevice(userId: number, id: Id) {
      const device = homes.device(userId, id)
      return device.owner === userId ? device : refuse(NOT_POSSIBLE, '只有设备主人可以这样做')
    },

    /** Who and what lives in a space, as far as the user may know. */
    bindingsFor(userId: number, space: Space) {
      const isOwner = space.owner === userId
      const share = shareFor(userId, space.id)
      return (
        bindings
          .where('spaceId', space.id)
          // New sample content may name what its owner removed long ago.
          .filter((one) => (one.objectType === BINDING.PET ? pets : devices).get(one.objectId))
          .filter((one) => isOwner || (share && grants(share, one)))
      )
    },

    /** Whatever it was bound to before, it lives in this space from now on. */
    bind(spaceId: number, objectType: Resident, objectId: Id) {
      if (objectType === BINDING.DEVICE && homes.spaceIdOf(objectType, objectId) !== spaceId) {
        // The owner has chosen what others may use, and this was not there to be chosen.
        for (const { id, excludeItems } of shares.where('petSpaceId', spaceId)) {
          const others = excludeItems.filter((item) => !sameId(item.objectId, objectId))
          shares.update(id, { excludeItems: [...others, { objectType, objectId }] })
        }
      }
      homes.unbind(objectType, objectId)
      return bindings.add({ id: `${objectType}-${objectId}`, spaceId, objectType, objectId })
    },
    unbind: (type: Resident, id: Id) => bindings.remove(`${type}-${id}`),

    removeSpace(space: Space) {
      for (const binding of bindings.where('spaceId', space.id)) bindings.remove(binding.id)
      for (const share of shares.where('petSpaceId', space.id)) shares.remove(share.id)
      spaces.remove(space.id)
    },

    /** The spaces of a user who has left for good go; those of others are left. */
    forget(userId: number) {
      for (const space of homes.spacesFor(userId)) {
        if (space.owner === userId) homes.removeSpace(space)
        else homes.leave(userId, space.id)
      }
    },

    /** What one user has to do with a share changes; the others keep theirs. */
    changeRecipient(share: Share, userId: number, changes: Partial<Recipient>) {
      const recipients = share.recipients.map((one) => (one.recipientUserId === userId ? { ...one, ...changes } : one))
      return shares.update(share.id, { recipients })
    },

    /** A receiver gives up a space that was shared with them. */
    leave(userId: number, spaceId: Id) {
      for (let share = shareFor(userId, spaceId); share; share = shareFor(userId, spaceId))
        homes.changeRecipient(share, userId, { acceptStatus: SHARE_STATUS.REVOKED, hasLeft: true })
    },
  }
  return homes
}
