import { afterEach, expect, test, vi } from 'vitest'
import './broken-pictures'
import { simulatedPhone } from './simulated-phone'

const PHOTO = new URL('./two-colours.heic', import.meta.url).pathname

afterEach(() => {
  simulatedPhone.network = null
  document.body.replaceChildren()
})

function showPicture(address: string): HTMLImageElement {
  const picture = new Image()
  picture.src = address
  document.body.append(picture)
  return picture
}

test('shows a HEIC photo, which the browser itself cannot show', async () => {
  const picture = showPicture(PHOTO)
  await expect.poll(() => picture.naturalWidth, { timeout: 20_000 }).toBe(96)
  const canvas = document.createElement('canvas')
  const c = canvas.getContext('2d')!
  c.drawImage(picture, 0, 0)
  const [left, right] = [20, 70].map((x) => [...c.getImageData(x, 30, 1, 1).data])
  expect(left![0]).toBeGreaterThan(left![2]! + 80)
  expect(right![2]).toBeGreaterThan(right![0]! + 80)
  await expect.poll(() => picture.dataset.missing).toBeUndefined()
})

test('leaves a picture empty without a network, and shows a placeholder when it turns out not to exist', async () => {
  simulatedPhone.network = 'none'
  const picture = showPicture('/nowhere/a.jpg')
  const onError = vi.fn()
  picture.onerror = onError
  await expect.poll(() => picture.dataset.missing).toBe('retry')
  expect(onError).not.toHaveBeenCalled()
  simulatedPhone.network = 'wifi'
  await expect.poll(() => picture.dataset.missing).toBe('gone')
  expect(onError).toHaveBeenCalledOnce()
})
