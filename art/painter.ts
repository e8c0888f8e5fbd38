/**
 * Draws sample pictures for the backend, by name, as it asks for them. In a process of its own: while it reads a hundred
 * megabytes of figures the backend would answer nobody. It ends when nothing has been asked for a while.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { setPriority } from 'node:os'
import { dirname, join } from 'node:path'
import { files } from './files'

const REST = 30_000
const out = join(import.meta.dirname, '../public/static')

let underWay = 0
let leaving = setTimeout(() => process.exit(), REST)

async function draw(name: string) {
  const path = join(out, name)
  const content = await files[name]!()
  mkdirSync(dirname(path), { recursive: true })
  // Whoever finds the file finds it whole.
  writeFileSync(`${path}.part`, content)
  renameSync(`${path}.part`, path)
}

process.on('message', async (name: string) => {
  clearTimeout(leaving)
  underWay++
  const isDrawn = Object.hasOwn(files, name) && (await draw(name).then(() => true, console.error))
  process.send!({ name, isDrawn: !!isDrawn })
  if (--underWay === 0) leaving = setTimeout(() => process.exit(), REST)
})
process.on('disconnect', () => process.exit())
// People wait for the app before they wait for its samples.
setPriority(10)
