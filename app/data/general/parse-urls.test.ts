import { expect, test } from 'vitest'
import { parseUrls } from './parse-urls'

const URLS = ['https://a.example/1.jpg?size=200,300', '/2.jpg']
const [FIRST, SECOND] = URLS
const json = JSON.stringify(URLS)

test.each<[unknown, string[]]>([
  [URLS, URLS],
  [[` "${FIRST}" `, '', null, { url: SECOND }], URLS],
  [json, URLS],
  [JSON.stringify(JSON.stringify(json)), URLS],
  [JSON.stringify(FIRST), [FIRST]],
  [URLS.join(','), URLS],
  [` "${FIRST}", ${SECOND},`, URLS],
  [`照片：${FIRST} [${SECOND}] and/or`, URLS],
  ...['', ' ', '[]', '""', null, undefined, 7, '7', {}, '{}', true].map((empty): [unknown, string[]] => [empty, []]),
])('finds in %j the URLs %j', (stored, urls) => expect(parseUrls(stored)).toEqual(urls))

test('leaves out objects with another type', () => {
  const media = [
    { type: 'video', url: FIRST },
    { type: 'image', url: SECOND },
  ]
  expect(parseUrls(media, 'image')).toEqual([SECOND])
})
