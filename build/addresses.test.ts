import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { allPages } from '../app/testing/all-pages'

test.each(['pages', 'components'])('every page path that the code in app/%s/ opens exists', (folder) => {
  const pagePaths = allPages.map(({ path }) => path)
  const files = readdirSync(`app/${folder}`, { recursive: true, encoding: 'utf8' })
  const code = files
    .filter((file) => /(?<!\.test)\.(ts|vue)$/.test(file))
    .map((file) => readFileSync(`app/${folder}/${file}`, 'utf8'))
    .join('\n')
  const openedPaths = [...code.matchAll(/['"`]\/(pages\w?\/[\w/-]*\w)(?=['"`?])/g)].map(([, path]) => path)
  expect(openedPaths.length).toBeGreaterThan(0)
  expect(openedPaths.filter((path) => !pagePaths.includes(path))).toEqual([])
})
