import { expect, test } from 'vitest'
import { saveLoginData } from '../../services/session'
import { getSecret } from '../../shell/secrets'
import { loadWifiCredentials, saveWifiCredentials } from './new-device'

test("stores a user's Wi-Fi password for their next device, but not for other users", async () => {
  const wifi = { ssid: '家', password: '12345678' }
  saveLoginData({ userId: 1, accessToken: 'a' })
  await saveWifiCredentials(wifi)
  expect(await loadWifiCredentials()).toEqual(wifi)
  expect(JSON.stringify(localStorage)).not.toContain(wifi.password)

  saveLoginData({ userId: 2, accessToken: 'b' })
  expect(await loadWifiCredentials()).toEqual({ ssid: '', password: '' })
  expect(await getSecret('lastUsedWifiPassword')).toBe('')
})
