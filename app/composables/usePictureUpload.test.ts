import { afterEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { saveFile } from '../shell/files'
import { simulatedPhone } from '../shell/simulated-phone'
import { stubBackend } from '../testing/backend'
import { usePictureUpload } from './usePictureUpload'

afterEach(() => vi.unstubAllGlobals())

it('a photo stays in its draft until the record is saved, and travels again when the draft comes back', async () => {
  simulatedPhone.savesFiles = true
  const kept = await saveFile(URL.createObjectURL(new Blob(['cat'])))
  const calls = stubBackend({
    [`GET ${kept}`]: () => new Response('cat'),
    'POST /app-api/infra/file/upload': { code: 0, data: 'new address' },
  })
  const path = ref(kept)
  const address = ref('one that has gone since')
  const picture = usePictureUpload(address, 'pet/avatar', path)
  await vi.waitFor(() => expect(address.value).toBe('new address'))
  expect([path.value, picture.isUnsent.value]).toEqual([kept, false])
  // The page was left and opened again.
  expect(await usePictureUpload(address, 'pet/avatar', path).arrive()).toBe(true)
  expect(path.value).toBe(kept)
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1)
})
