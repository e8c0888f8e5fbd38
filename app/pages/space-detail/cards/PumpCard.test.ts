import { afterEach, expect, test, vi } from 'vitest'
import { tapButton } from '../../../testing/mount'
import { openCard } from '../device-link/testing'

afterEach(() => void vi.unstubAllGlobals())

test('switches the pump, changes its gear and shows the error if the device rejects a gear', async () => {
  const { replies, host, waitForToast, trackOperation, getPropertyWrites } = await openCard('pump', {
    pump_on: false,
    pump_gear: 1,
  })
  await tapButton('水泵控制')
  await waitForToast('水泵已开启')
  await tapButton('3级')
  await waitForToast('已切换至3级')
  expect(getPropertyWrites()).toEqual([
    ['a', 'pump_on', true],
    ['a', 'pump_gear', 3],
  ])
  expect(trackOperation).toHaveBeenCalledExactlyOnceWith('oxygen_pump', 'switch', { status: 'on' })

  replies['POST /app-api/iot/device/a/property/set'] = { code: 1001, msg: '设备忙' }
  await tapButton('1级')
  await waitForToast('设备忙')
  expect(host.querySelector('[aria-pressed=true]')!.textContent).toBe('3级')
})
