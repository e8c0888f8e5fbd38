export type LogLevel = 'log' | 'info' | 'warn' | 'error'

const SECRET_KEYS =
  /(refreshToken|refresh_token|accessToken|access_token|token|password|authorization|smsCode)(["']?\s*[=:]\s*["']?)((?:Bearer )?[^"'&\s,}]+)/gi
const SOCKET_TOKEN = /(\/(?:chat\/ws|messaging)\/)[^/?\s"']+/g

/** Cuts tokens and passwords out of a text that may be logged. */
export const maskSecrets = (text: string): string => text.replace(SECRET_KEYS, '$1$2***').replace(SOCKET_TOKEN, '$1***')

function maskPart(part: unknown): unknown {
  if (typeof part === 'string') return maskSecrets(part)
  if (part instanceof Error) return maskSecrets(part.stack ?? part.message)
  if (part && typeof part === 'object') {
    try {
      return maskSecrets(JSON.stringify(part))
    } catch {
      return '[object]'
    }
  }
  return part
}

/** The app's one log. `place` names the module that speaks. */
export function log(level: LogLevel, place: string, ...parts: unknown[]): void {
  console[level](`[${place}]`, ...parts.map(maskPart))
}
