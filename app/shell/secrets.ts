import { log } from './log'
import { findNativeModule } from './native'
import { toPromise, createIndexedDbOpener } from './indexed-db'

/** Storage for passwords and tokens that cannot be read from outside the app. */
interface SecretStore {
  get(name: string): Promise<string | undefined>
  set(name: string, secret: string): Promise<void>
  clear(): Promise<void>
}

const KEY_NAME = 'key'

const openStore = createIndexedDbOpener('secrets')
const readFromDatabase = async <Value>(name: string) =>
  toPromise<Value | undefined>((await openStore('readonly')).get(name))
const writeToDatabase = async (name: string, value: unknown) =>
  void (await toPromise((await openStore('readwrite')).put(value, name)))

/** Returns the encryption key. The browser allows the app to use the key, but not to read or copy it. */
async function getEncryptionKey(): Promise<CryptoKey> {
  const storedKey = await readFromDatabase<CryptoKey>(KEY_NAME)
  if (storedKey) return storedKey
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  await writeToDatabase(KEY_NAME, key)
  return key
}

/** Secrets in browsers without https, which have no encryption. They are lost when the page is closed. */
const secretsInMemory = new Map<string, string>()

async function readSecret(name: string): Promise<string | undefined> {
  if (!crypto.subtle) return secretsInMemory.get(name)
  const entry = await readFromDatabase<{ iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer }>(name)
  if (!entry) return undefined
  return new TextDecoder().decode(
    await crypto.subtle.decrypt({ name: 'AES-GCM', iv: entry.iv }, await getEncryptionKey(), entry.data),
  )
}

async function writeSecret(name: string, secret: string): Promise<void> {
  if (!crypto.subtle) return void secretsInMemory.set(name, secret)
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const data = await crypto.subtle.encrypt(
    { name: 'AES-GCM', iv },
    await getEncryptionKey(),
    new TextEncoder().encode(secret),
  )
  await writeToDatabase(name, { iv, data })
}

async function removeAllSecrets(): Promise<void> {
  secretsInMemory.clear()
  await toPromise((await openStore('readwrite')).clear())
}

const browserStore: SecretStore = { get: readSecret, set: writeSecret, clear: removeAllSecrets }

const getSecretStore = () => findNativeModule<SecretStore>('secrets') ?? browserStore
const logError = (error: unknown) => log('warn', 'shell/secrets', error)

/** Returns a secret, or an empty text if there is none or it cannot be read. */
export const getSecret = (name: string): Promise<string> =>
  getSecretStore()
    .get(name)
    .then((secret) => secret ?? '')
    .catch((error) => {
      logError(error)
      return ''
    })

/** Saves a secret. Resolves to false if that fails. */
export const saveSecret = (name: string, secret: string): Promise<boolean> =>
  getSecretStore()
    .set(name, secret)
    .then(() => true)
    .catch((error) => {
      logError(error)
      return false
    })

/** Removes all secrets. Runs when the user signs out. */
export const clearSecrets = (): Promise<void> => getSecretStore().clear().catch(logError)
