// npm test: everything there is. Ends with a line "N passed, N failed".
import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { install, root, run } from './prepare.mjs'

await install({ tools: true })
const { ensureChromium } = await import('./chromium.mjs')
process.env.CHROMIUM_PATH = (await ensureChromium()) ?? ''

let passed = 0
let failed = 0

/** Runs a tool of this project. Resolves with its exit code and what it said, unless that went to the terminal. */
function start(stdio, command, ...args) {
  const tool = spawn(process.execPath, [join(root, 'node_modules', command), ...args], { cwd: root, stdio })
  let said = ''
  for (const stream of [tool.stdout, tool.stderr]) stream?.on('data', (text) => (said += text))
  return new Promise((done) => tool.on('close', (code) => done({ code, said })))
}

async function check(name, command, ...args) {
  const { code, said } = await start('pipe', command, ...args)
  console.log(`${code === 0 ? '✓' : '✗'} ${name}\n${said}`.trimEnd())
  if (code === 0) passed++
  else failed++
}

async function tests(...projects) {
  const report = join(root, 'test-results/report.json')
  rmSync(report, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const chosen = projects.map((project) => `--project=${project}`)
  // Browsers side by side make each other late, and what fails for that reason is tried twice more.
  const patience = [`--maxWorkers=${projects.includes('walks') ? 3 : 4}`, '--retry=2']
  const { code } = await start('inherit', 'vitest/vitest.mjs', 'run', ...chosen, ...patience, ...reporters)
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
    passed += numPassedTests
    // A file that cannot be loaded has no test that could fail.
    failed += numFailedTests || (code === 0 ? 0 : 1)
  } catch {
    failed++
  }
}

const checks = [
  check('types', 'vue-tsc/bin/vue-tsc.js', '--noEmit'),
  check('lint', 'eslint/bin/eslint.js', '.', '--max-warnings=0', '--cache', '--cache-location=node_modules/.cache/'),
  check('format', 'prettier/bin/prettier.cjs', '--check', '.', '--log-level=warn', '--cache'),
]
// Meanwhile.
await run('art/build.mjs', '--all')
await Promise.all(checks)
await tests('app', 'node')
// On their own, since they fail when something is so slow that a person would notice.
await tests('walks')

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)
