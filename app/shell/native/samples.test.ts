import { expect, test } from 'vitest'
import { serviceHost } from '../../settings'
import { fromBackend, toBackend } from './samples'

const at = (path: string) => `${serviceHost}${path}`

test.each([
  ['/static/sample/a.jpg', at('/static/sample/a.jpg')],
  ['/static/sample/a.jpg,/sample-clips/b.mp4', `${at('/static/sample/a.jpg')},${at('/sample-clips/b.mp4')}`],
  ['<img src="/static/sample/a.jpg">', `<img src="${at('/static/sample/a.jpg')}">`],
  // Those of the app itself lie on the phone, those of others elsewhere.
  ['/static/cat/1.png', '/static/cat/1.png'],
  ['https://elsewhere.example/static/sample/a.jpg', 'https://elsewhere.example/static/sample/a.jpg'],
])('the backend’s %s is read as %s, and goes back as it came', (path, address) => {
  const record = { list: [{ path }], count: 1, nothing: null }
  expect(fromBackend(structuredClone(record))).toEqual({ ...record, list: [{ path: address }] })
  expect(fromBackend(JSON.stringify(record))).toBe(JSON.stringify({ ...record, list: [{ path: address }] }))
  expect(toBackend(JSON.stringify({ address }))).toBe(JSON.stringify({ address: path }))
})
