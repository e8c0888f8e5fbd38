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

/** A record whose questions the test answers by hand. */
function setUp() {
  const id = ref(1)
  const asked: { id: number; answer: (reply: ApiResponse<Pet>) => void }[] = []
  const ask = () => new Promise<ApiResponse<Pet>>((answer) => asked.push({ id: id.value, answer }))
  const options = { choice: () => id.value, copy: createResponseCache(() => `pet_${id.value}`) }
  const pet = effectScope().run(() => useRecord(ask, options))!
  return { id, asked, pet }
}

test('another choice brings another record, whichever answer comes last', async () => {
  const { id, asked, pet } = setUp()
  const cat = pet.refresh()
  id.value = 2
  await nextTick()
  asked[1].answer({ code: 0, data: { name: '小蓝' } })
  await expect.poll(() => pet.data.value?.name).toBe('小蓝')
  // Nobody waits for an answer that no longer counts.
  expect(await cat).toBe(true)
  asked[0].answer({ code: 0, data: { name: '年糕' } })
  await nextTick()
  expect([asked[1].id, pet.data.value?.name]).toEqual([2, '小蓝'])
})

test('an answer that was on its way does not undo what the user has changed', async () => {
  const { asked, pet } = setUp()
  const done = pet.refresh()
  pet.change({ name: '新名字' })
  asked[0].answer({ code: 0, data: { name: '旧名字', weight: 4 } })
  expect(await done).toBe(true)
  expect(pet.data.value).toEqual({ name: '新名字', weight: 4 })
})

test('while there is nothing to ask for there is no record and no trouble; an answer without news changes nothing', async () => {
  const id = ref(0)
  const told = { code: 0, data: { name: '年糕' } }
  const ask = () => (id.value ? Promise.resolve(structuredClone(told)) : null)
  const pet = effectScope().run(() => useRecord<Pet>(ask, { choice: () => id.value }))!
  expect([await pet.refresh(), pet.isKnown.value, pet.trouble.value]).toEqual([true, false, ''])
  id.value = 1
  await expect.poll(() => pet.data.value?.name).toBe('年糕')
  const shown = pet.data.value
  await pet.refresh()
  expect(pet.data.value).toBe(shown)
  id.value = 0
  await expect.poll(() => pet.data.value).toBeNull()
})

test('a refusal says why and leaves the phone’s copy; both go with the session', async () => {
  saveLoginData({ userId: 1, accessToken: 'a' })
  createResponseCache('pet_1').set({ name: '年糕' })
  const { asked, pet } = setUp()
  const done = pet.refresh()
  expect(pet.data.value).toEqual({ name: '年糕' })
  asked[0].answer({ code: 1002, msg: '今天休息' })
  expect(await done).toBe(false)
  expect([pet.data.value?.name, pet.trouble.value]).toEqual(['年糕', '今天休息'])
  clearAuthStorage()
  expect([pet.data.value, pet.isKnown.value, createResponseCache('pet_1').get()]).toEqual([null, false, undefined])
})
