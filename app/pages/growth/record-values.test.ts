import { expect, test } from 'vitest'
import type { GrowthRecord } from '../../data/pets/growth'
import { emptyRecord, takeOver } from './record-values'

const momentWith = (media: Partial<GrowthRecord>): GrowthRecord => ({
  id: 1,
  eventTypeCode: 'moment',
  eventTypeName: '美好瞬间',
  photoUrls: [],
  videoUrls: [],
  ...media,
})

test('only the photos that this user has added or removed change, whatever others have done meanwhile', () => {
  const told = (...photoUrls: string[]) => momentWith({ photoUrls })
  const record = emptyRecord()
  takeOver(record, told('/beach', '/cat'), [])
  record.photos = ['/cat', '/own']
  takeOver(record, told('/beach', '/cat', '/theirs'), [])
  expect(record.photos).toEqual(['/cat', '/theirs', '/own'])
  // The own one has arrived, though its answer was lost; the cat was removed on another phone.
  takeOver(record, told('/theirs', '/own'), [])
  expect(record.photos).toEqual(['/theirs', '/own'])
})

test('two phones that each add a film keep both', () => {
  const record = emptyRecord()
  takeOver(record, momentWith({}), [])
  record.videos = [{ url: '/own.mp4', thumbUrl: '', duration: 5 }]
  takeOver(record, momentWith({ videoUrls: ['/theirs.mp4'] }), [])
  expect(record.videos.map(({ url }) => url)).toEqual(['/theirs.mp4', '/own.mp4'])
})
