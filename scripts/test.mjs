// npm test: everything there is. Ends with a line "N passed, N failed".
import { spawnSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { install, root, run } from './prepare.mjs'

install()
const { ensureChromium } = await import('./chromium.mjs')
process.env.CHROMIUM_PATH = (await ensureChromium()) ?? ''
run('art/build.mjs')

let passed = 0
let failed = 0

const start = (command, ...args) =>
  spawnSync(process.execPath, [join(root, 'node_modules', command), ...args], { cwd: root, stdio: 'inherit' }).status

function check(name, command, ...args) {
  console.log(`\n— ${name}`)
  if (start(command, ...args) === 0) passed++
  else failed++
}

function tests(name, ...projects) {
  console.log(`\n— ${name}`)
  const report = join(root, 'test-results/report.json')
  rmSync(report, { force: true })
  const chosen = projects.flatMap((project) => ['--project', project])
  const status = start(
    'vitest/vitest.mjs',
    'run',
    ...chosen,
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  )
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
    passed += numPassedTests
    // A file that cannot be loaded has no test that could fail.
    failed += numFailedTests || (status === 0 ? 0 : 1)
  } catch {
    failed++
  }
}

check('types', 'vue-tsc/bin/vue-tsc.js', '--noEmit')
check('lint', 'eslint/bin/eslint.js', '.', '--max-warnings=0')
check('format', 'prettier/bin/prettier.cjs', '--check', '.', '--log-level=warn')
tests('the app’s parts, the local backend', 'app', 'node')
tests('walks through the built app', 'walks')

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)
