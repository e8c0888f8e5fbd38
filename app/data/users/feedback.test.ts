import { expect, test } from 'vitest'
import { readUrls } from './feedback'

const URLS = ['https://a.example/1.jpg', 'https://a.example/2.jpg']
const json = JSON.stringify(URLS)

test.each<[unknown, string[]]>([
  [URLS, URLS],
  [[` "${URLS[0]}" `, '', null], [URLS[0]]],
  [json, URLS],
  [JSON.stringify(json), URLS],
  [JSON.stringify(JSON.stringify(json)), URLS],
  [URLS.join(','), URLS],
  [` "${URLS[0]}", ${URLS[1]},`, URLS],
  [URLS[0], [URLS[0]]],
  ...['', ' ', '[]', '""', null, undefined, 7, '7', {}, '{}', true].map((empty): [unknown, string[]] => [empty, []]),
])('finds in %j the addresses %j', (stored, urls) => expect(readUrls(stored)).toEqual(urls))
