import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { allPages } from '../app/testing/all-pages'

test.each(['pages', 'components'])('whatever address the code in %s/ opens is that of a page', (folder) => {
  const pages = allPages.map(({ path }) => path)
  const files = readdirSync(`app/${folder}`, { recursive: true, encoding: 'utf8' })
  const code = files
    .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
    .map((file) => readFileSync(`app/${folder}/${file}`, 'utf8'))
    .join('\n')
  const addresses = [...code.matchAll(/['"`]\/(pages\w?\/[\w/-]*\w)(?=['"`?])/g)].map(([, path]) => path)
  expect(addresses.length).toBeGreaterThan(0)
  expect(addresses.filter((path) => !pages.includes(path))).toEqual([])
})
