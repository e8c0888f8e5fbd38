/** How slow an old phone is: its processor so many times slower, its network the "Slow 4G" of the developer tools. */
export const SLOWER = 4
const NETWORK = { offline: false, latency: 562.5, downloadThroughput: 180_000, uploadThroughput: 84_375 }

export async function slowDown(cdp) {
  await cdp.send('Network.enable')
  await cdp.send('Network.emulateNetworkConditions', NETWORK)
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
}

export const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1]
