import { BINDING } from '../../app/data/general/codes'
import { SCENES } from '../../backend/devices/scene-records'
import { createConversationAccess } from '../../backend/chat/conversations'
import { Store } from '../../backend/core/store'
import { ALBUMS, PHOTOS } from '../../backend/pets/albums'
import { DEVICES, createSpaceAccess, SPACES } from '../../backend/spaces/space-access'
import { BALCONY, MAIN_TANK } from '../../backend/spaces/sample-spaces'
import { COLLECTOR, XIAOLIN } from '../../backend/users/accounts'
import { createSessions } from '../../backend/users/sessions'

/** Id of the plant with 3000 photos. It belongs to 阿满. */
export const PLANT_WITH_MANY_PHOTOS = 101

/** Adds a copy of the device 主缸管家, which controls a fish tank, to a space. `deviceNumber` makes id and name unique. */
function addTankController(store: Store, ownerId: number, spaceId: number, deviceNumber: number) {
  const { id, ...tank } = store.open(DEVICES).get(MAIN_TANK)!
  const device = store
    .open(DEVICES)
    .add({ ...tank, id: id.slice(0, -4) + deviceNumber, owner: ownerId, name: `管家${deviceNumber}` })
  createSpaceAccess(store).moveToSpace(spaceId, BINDING.DEVICE, device.id)
}

/** Adds 5000 messages to the chat of 小林 with one of her companions. */
function addLongChat(store: Store) {
  const talk = createConversationAccess(store)
  const chat = talk.getConversationsByUser(XIAOLIN)[0]!
  for (let i = 0; i < 2500; i++) {
    const message = { content: `第${i}次问你：今天过得怎么样？`, messageType: 'TEXT' as const }
    talk.addMessage(chat, { ...message, senderType: 'USER', senderId: XIAOLIN })
    const answerText = '在阳光里躺着，'.repeat(1 + (i % 6))
    talk.addMessage(chat, { ...message, content: answerText, senderType: 'PET', senderId: chat.petIds[0]! })
  }
}

/** Gives the user 阿满 30 spaces, 200 devices and an album with 3000 photos. */
function addManyRecords(store: Store) {
  const listSpacesOfUser = (userId: number) => store.open(SPACES).where('owner', userId)
  const { id: _, ...space } = listSpacesOfUser(COLLECTOR)[0]!
  while (listSpacesOfUser(COLLECTOR).length < 30) store.open(SPACES).add({ ...space, name: '又一个缸' })
  const devices = store.open(DEVICES).where('owner', COLLECTOR).length
  for (let i = devices; i < 200; i++)
    addTankController(store, COLLECTOR, listSpacesOfUser(COLLECTOR)[i % 30]!.id, 2000 + i)

  const album = { petId: PLANT_WITH_MANY_PHOTOS, title: '三千张', description: '', isAuto: false, coverPhotoId: null }
  const { id: albumId, petId } = store.open(ALBUMS).add(album)
  const moments = ['sofa', 'box', 'snow', 'night', 'bath', 'spring']
  for (let i = 0; i < 3000; i++) {
    const photoUrl = `/static/sample/moment/${moments[i % 6]}.jpg?${i}`
    store.open(PHOTOS).add({ petId, albumId, photoUrl, createTime: Date.now() - i * 3_600_000 })
  }
}

/**
 * Creates the records for the measurements. 小林 gets twelve more devices in one space and a long chat. 阿满 gets very
 * many spaces, devices and photos. Returns the login data of both users.
 */
export async function createBenchmarkData(dataDir: string) {
  const store = new Store(dataDir)
  for (let i = 0; i < 12; i++) addTankController(store, XIAOLIN, BALCONY, 1000 + i)
  // Removes all scenes, because a scene that starts during a measurement would change the content of the pages.
  for (const { id } of store.open(SCENES).where('owner', XIAOLIN)) store.open(SCENES).remove(id)
  addLongChat(store)
  addManyRecords(store)
  const logins = [XIAOLIN, COLLECTOR].map((user) => createSessions(store).startSession(user))
  await store.close()
  return logins
}
