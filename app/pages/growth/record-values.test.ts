import { expect, test } from 'vitest'
import type { GrowthRecord } from '../../data/pets/growth'
import { emptyRecord, takeOver } from './record-values'

test('only the photos that this user has added or removed change, whatever others have done meanwhile', () => {
  const told = (...photoUrls: string[]): GrowthRecord => ({
    id: 1,
    eventTypeCode: 'moment',
    eventTypeName: '美好瞬间',
    photoUrls,
    videoUrls: [],
  })
  const record = emptyRecord()
  takeOver(record, told('/beach', '/cat'), [])
  record.photos = ['/cat', '/own']
  takeOver(record, told('/beach', '/cat', '/theirs'), [])
  expect(record.photos).toEqual(['/cat', '/theirs', '/own'])
  // The own one has arrived, though its answer was lost; the cat was removed on another phone.
  takeOver(record, told('/theirs', '/own'), [])
  expect(record.photos).toEqual(['/theirs', '/own'])
})
