import { effectScope, nextTick, ref } from 'vue'
import { expect, test } from 'vitest'
import type { ApiResponse } from '../services/reply'
import { clearAuthStorage, saveLoginData } from '../services/session'
import { createResponseCache } from '../services/response-cache'
import { useRecord } from './useRecord'

interface Pet {
  name: string
  weight?: number
}

/** Creates a record. The test replies to its requests. */
function createRecord() {
  const id = ref(1)
  const requests: { id: number; answer: (reply: ApiResponse<Pet>) => void }[] = []
  const ask = () => new Promise<ApiResponse<Pet>>((answer) => requests.push({ id: id.value, answer }))
  const pet = effectScope().run(() =>
    useRecord(ask, { getRecordKey: () => id.value, cache: createResponseCache(() => `pet_${id.value}`) }),
  )!
  return { id, requests, pet }
}

test('loads another record when the id changes, and ignores a late reply for the old id', async () => {
  const { id, requests, pet } = createRecord()
  const cat = pet.refresh()
  id.value = 2
  await nextTick()
  requests[1].answer({ code: 0, data: { name: '小蓝' } })
  await expect.poll(() => pet.data.value?.name).toBe('小蓝')
  // The first call of `refresh` gets the result of the second request.
  expect(await cat).toBe(true)
  requests[0].answer({ code: 0, data: { name: '年糕' } })
  await nextTick()
  expect([requests[1].id, pet.data.value?.name]).toEqual([2, '小蓝'])
})

test('keeps the changes of the user if the reply to a running request does not contain them', async () => {
  const { requests, pet } = createRecord()
  const done = pet.refresh()
  pet.change({ name: '新名字' })
  requests[0].answer({ code: 0, data: { name: '旧名字', weight: 4 } })
  expect(await done).toBe(true)
  expect(pet.data.value).toEqual({ name: '新名字', weight: 4 })
})

test('has no record and no error if there is nothing to load, and keeps the same object if nothing has changed', async () => {
  const id = ref(0)
  const reply = { code: 0, data: { name: '年糕' } }
  const ask = () => (id.value ? Promise.resolve(structuredClone(reply)) : null)
  const pet = effectScope().run(() => useRecord<Pet>(ask, { getRecordKey: () => id.value }))!
  expect([await pet.refresh(), pet.isKnown.value, pet.errorMessage.value]).toEqual([true, false, ''])
  id.value = 1
  await expect.poll(() => pet.data.value?.name).toBe('年糕')
  const shown = pet.data.value
  await pet.refresh()
  expect(pet.data.value).toBe(shown)
  id.value = 0
  await expect.poll(() => pet.data.value).toBeNull()
})

test('shows an error and keeps the cached record until the user signs out', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  createResponseCache('pet_1').setCachedData({ name: '年糕' })
  const { requests, pet } = createRecord()
  const done = pet.refresh()
  expect(pet.data.value).toEqual({ name: '年糕' })
  requests[0].answer({ code: 1002, msg: '今天休息' })
  expect(await done).toBe(false)
  expect([pet.data.value?.name, pet.errorMessage.value]).toEqual(['年糕', '今天休息'])
  clearAuthStorage()
  expect([pet.data.value, pet.isKnown.value, createResponseCache('pet_1').getCachedData()]).toEqual([
    null,
    false,
    undefined,
  ])
})
