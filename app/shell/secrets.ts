import { log } from './log'
import { nativeModule } from './native'
import { done, shelfOf } from './shelf'

/** Where the phone keeps what nobody may read from outside the app. */
interface SecretStore {
  get(name: string): Promise<string | undefined>
  set(name: string, secret: string): Promise<void>
  clear(): Promise<void>
}

const KEY = 'key'

const openShelf = shelfOf('secrets')
const read = async <Value>(name: string) => done<Value | undefined>((await openShelf('readonly')).get(name))
const write = async (name: string, value: unknown) => void (await done((await openShelf('readwrite')).put(value, name)))

/** A key that works only inside this browser: it can be used but not read. */
async function ownKey(): Promise<CryptoKey> {
  const known = await read<CryptoKey>(KEY)
  if (known) return known
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  await write(KEY, key)
  return key
}

/** A browser offers such keys only with https. Elsewhere secrets last as long as the page. */
const memory = new Map<string, string>()
const browserStore: SecretStore = {
  async get(name) {
    if (!crypto.subtle) return memory.get(name)
    const kept = await read<{ iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer }>(name)
    if (!kept) return undefined
    return new TextDecoder().decode(
      await crypto.subtle.decrypt({ name: 'AES-GCM', iv: kept.iv }, await ownKey(), kept.data),
    )
  },
  async set(name, secret) {
    if (!crypto.subtle) return void memory.set(name, secret)
    const iv = crypto.getRandomValues(new Uint8Array(12))
    const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await ownKey(), new TextEncoder().encode(secret))
    await write(name, { iv, data })
  },
  async clear() {
    memory.clear()
    await done((await openShelf('readwrite')).clear())
  },
}

const store = () => nativeModule<SecretStore>('secrets') ?? browserStore
const complain = (error: unknown) => log('warn', 'shell/secrets', error)

/** Empty when there is none, or when it cannot be read. */
export const getSecret = (name: string): Promise<string> =>
  store()
    .get(name)
    .then((secret) => secret ?? '')
    .catch((error) => {
      complain(error)
      return ''
    })

/** False when it could not be kept. */
export const keepSecret = (name: string, secret: string): Promise<boolean> =>
  store()
    .set(name, secret)
    .then(() => true)
    .catch((error) => {
      complain(error)
      return false
    })

/** Secrets go with the user who told them. */
export const forgetSecrets = (): Promise<void> => store().clear().catch(complain)
