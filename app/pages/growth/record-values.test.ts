import { expect, test } from 'vitest'
import type { GrowthRecord } from '../../data/pets/growth'
import { createEmptyRecord, mergeNewestRecord } from './record-values'

const momentWith = (media: Partial<GrowthRecord>): GrowthRecord => ({
  id: 1,
  eventTypeCode: 'moment',
  eventTypeName: '美好瞬间',
  photoUrls: [],
  videoUrls: [],
  ...media,
})

test('merges added and removed photos with the changes from another phone', () => {
  const recordWithPhotos = (...photoUrls: string[]) => momentWith({ photoUrls })
  const record = createEmptyRecord()
  mergeNewestRecord(record, recordWithPhotos('/beach', '/cat'), [])
  record.photos = ['/cat', '/own']
  mergeNewestRecord(record, recordWithPhotos('/beach', '/cat', '/theirs'), [])
  expect(record.photos).toEqual(['/cat', '/theirs', '/own'])
  // The upload of the user's own photo was successful, though its reply was lost. Another phone has removed the cat.
  mergeNewestRecord(record, recordWithPhotos('/theirs', '/own'), [])
  expect(record.photos).toEqual(['/theirs', '/own'])
})

test('keeps both videos if two phones have each added one', () => {
  const record = createEmptyRecord()
  mergeNewestRecord(record, momentWith({}), [])
  record.videos = [{ url: '/own.mp4', thumbUrl: '', duration: 5 }]
  mergeNewestRecord(record, momentWith({ videoUrls: ['/theirs.mp4'] }), [])
  expect(record.videos.map(({ url }) => url)).toEqual(['/theirs.mp4', '/own.mp4'])
})
