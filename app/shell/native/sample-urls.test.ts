import { expect, test } from 'vitest'
import { serviceHost } from '../../settings'
import { toAbsoluteSampleUrls, toRelativeSampleUrls } from './sample-urls'

const toUrl = (path: string) => `${serviceHost}${path}`

test.each([
  ['/static/sample/a.jpg', toUrl('/static/sample/a.jpg')],
  ['/static/sample/a.jpg,/sample-clips/b.mp4', `${toUrl('/static/sample/a.jpg')},${toUrl('/sample-clips/b.mp4')}`],
  ['<img src="/static/sample/a.jpg">', `<img src="${toUrl('/static/sample/a.jpg')}">`],
  // Files of the app itself are on the phone, and those of other servers have complete addresses already.
  ['/static/cat/1.png', '/static/cat/1.png'],
  ['https://elsewhere.example/static/sample/a.jpg', 'https://elsewhere.example/static/sample/a.jpg'],
])('turns %s from the backend into %s, and back when it is sent', (path, address) => {
  const record = { list: [{ path }], count: 1, nothing: null }
  expect(toAbsoluteSampleUrls(structuredClone(record))).toEqual({ ...record, list: [{ path: address }] })
  expect(toAbsoluteSampleUrls(JSON.stringify(record))).toBe(JSON.stringify({ ...record, list: [{ path: address }] }))
  expect(toRelativeSampleUrls(JSON.stringify({ address }))).toBe(JSON.stringify({ address: path }))
})
