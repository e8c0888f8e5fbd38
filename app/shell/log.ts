export type LogLevel = 'log' | 'info' | 'warn' | 'error'

const SECRET_VALUES =
  /(refreshToken|refresh_token|accessToken|access_token|token|password|authorization|smsCode)(["']?\s*[=:]\s*["']?)((?:Bearer )?[^"'&\s,}]+)/gi
const SOCKET_TOKENS = /(\/(?:chat\/ws|messaging)\/)[^/?\s"']+/g

/** Replaces tokens and passwords in a text by "***", so that it can be logged. */
export const maskSecrets = (text: string): string =>
  text.replace(SECRET_VALUES, '$1$2***').replace(SOCKET_TOKENS, '$1***')

function maskSecretsInValue(value: unknown): unknown {
  if (typeof value === 'string') return maskSecrets(value)
  if (value instanceof Error) return maskSecrets(value.stack ?? value.message)
  if (value && typeof value === 'object') {
    try {
      return maskSecrets(JSON.stringify(value))
    } catch {
      return '[object]'
    }
  }
  return value
}

/** Writes to the console, without tokens and passwords. `moduleName` is the module that logs. */
export function log(level: LogLevel, moduleName: string, ...values: unknown[]): void {
  console[level](`[${moduleName}]`, ...values.map(maskSecretsInValue))
}
