import { afterEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { saveFile } from '../shell/files'
import { simulatedPhone } from '../shell/simulated-phone'
import { stubBackend } from '../testing/backend'
import { usePictureUpload } from './usePictureUpload'

afterEach(() => vi.unstubAllGlobals())

it('uploads the photo of a restored draft once, and keeps it in the draft until the record is saved', async () => {
  simulatedPhone.savesFiles = true
  const savedPath = await saveFile(URL.createObjectURL(new Blob(['cat'])))
  const calls = stubBackend({
    [`GET ${savedPath}`]: () => new Response('cat'),
    'POST /app-api/infra/file/upload': { code: 0, data: 'new address' },
  })
  const path = ref(savedPath)
  const address = ref('address of a deleted file')
  const picture = usePictureUpload(address, 'pet/avatar', path)
  await vi.waitFor(() => expect(address.value).toBe('new address'))
  expect([path.value, picture.needsUpload.value]).toEqual([savedPath, false])
  // The user has left the page and opened it again.
  expect(await usePictureUpload(address, 'pet/avatar', path).finishUpload()).toBe(true)
  expect(path.value).toBe(savedPath)
  expect(calls.filter(({ method }) => method === 'POST')).toHaveLength(1)
})
