/** How many times slower the processor of an old phone is than the one of this computer. */
export const CPU_SLOWDOWN = 4
/**
 * The speed of "Slow 4G" in the developer tools of Chromium: the latency of a request in ms, and the throughput in
 * bytes per second.
 */
const NETWORK = { offline: false, latency: 562.5, downloadThroughput: 180_000, uploadThroughput: 84_375 }

/** Makes processor and network of a page as slow as those of an old phone. `cdp` is its DevTools session. */
export async function simulateSlowPhone(cdp) {
  await cdp.send('Network.enable')
  await cdp.send('Network.emulateNetworkConditions', NETWORK)
  await cdp.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
}

export const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1]
