import { expect, test } from 'vitest'
import { maskSecrets } from './log'

test.each([
  ['POST /auth/refresh-token?refreshToken=rt_1&x=1', 'POST /auth/refresh-token?refreshToken=***&x=1'],
  ['{"accessToken":"at_1","userId":7}', '{"accessToken":"***","userId":7}'],
  ['{"Authorization":"Bearer at_1"}', '{"Authorization":"***"}'],
  ['wss://host/api/pet/chat/ws/at_1 failed', 'wss://host/api/pet/chat/ws/*** failed'],
  ['wss://host/api/messaging/wt_1', 'wss://host/api/messaging/***'],
])('masks the secrets in %s as %s', (text, masked) => expect(maskSecrets(text)).toBe(masked))
