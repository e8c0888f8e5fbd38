import { expect, test } from 'vitest'
import { getClientAddress } from './request-limits'

test.each([
  ['10.0.0.7', '10.0.0.8', false],
  ['::ffff:10.0.0.7', '::ffff:10.0.0.8', false],
  ['2001:db8:1:2:3:4:5:6', '2001:db8:1:2::9', true],
  ['2001:db8::9', '2001:db8:0:0:9::', true],
  ['2001:db8:1:2::9', '2001:db8:1:3::9', false],
])('%s and %s count as the same client: %s', (first, second, isSame) => {
  const [firstAddress, secondAddress] = [first, second].map((ip) => getClientAddress({ ip }))
  expect(firstAddress === secondAddress).toBe(isSame)
})
