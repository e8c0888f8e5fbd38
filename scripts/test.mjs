// `npm test` checks types, code style and formatting, and runs all tests. Its last line is "N passed, N failed".
import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { installPackages, root, runScript } from './prepare.mjs'

await installPackages({ includeDevPackages: true })
const { findOrInstallChromium } = await import('./chromium.mjs')
process.env.CHROMIUM_PATH = (await findOrInstallChromium()) ?? ''

let passed = 0
let failed = 0

/**
 * Runs a command from `node_modules`. Resolves to its exit code and its output. With the `stdio` option "inherit", the
 * output appears in the terminal instead.
 */
function runCommand(stdio, command, ...args) {
  const childProcess = spawn(process.execPath, [join(root, 'node_modules', command), ...args], { cwd: root, stdio })
  let output = ''
  for (const stream of [childProcess.stdout, childProcess.stderr]) stream?.on('data', (text) => (output += text))
  return new Promise((resolve) => childProcess.on('close', (code) => resolve({ code, output })))
}

/** Runs a command that checks the code, and prints its result. It counts as one test. */
async function runCheck(name, command, ...args) {
  const { code, output } = await runCommand('pipe', command, ...args)
  console.log(`${code === 0 ? '✓' : '✗'} ${name}\n${output}`.trimEnd())
  if (code === 0) passed++
  else failed++
}

/** Runs the tests of the given projects in `vitest.config.ts`. */
async function runTests(...projects) {
  const reportFile = join(root, 'test-results/report.json')
  rmSync(reportFile, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${reportFile}`]
  const projectOptions = projects.map((project) => `--project=${project}`)
  // Runs only a few tests at the same time, because many browsers slow each other down. A test that fails, perhaps for
  // that reason, is repeated up to twice.
  const loadOptions = [`--maxWorkers=${projects.includes('walks') ? 3 : 4}`, '--retry=2']
  const { code } = await runCommand(
    'inherit',
    'vitest/vitest.mjs',
    'run',
    ...projectOptions,
    ...loadOptions,
    ...reporters,
  )
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(reportFile, 'utf8'))
    passed += numPassedTests
    // If a test file can't be loaded, Vitest fails without a failed test. That counts as one.
    failed += numFailedTests || (code === 0 ? 0 : 1)
  } catch {
    failed++
  }
}

const checks = [
  runCheck('types', 'vue-tsc/bin/vue-tsc.js', '--noEmit'),
  runCheck('lint', 'eslint/bin/eslint.js', '.', '--max-warnings=0', '--cache', '--cache-location=node_modules/.cache/'),
  runCheck('format', 'prettier/bin/prettier.cjs', '--check', '.', '--log-level=warn', '--cache'),
]
// Draws the pictures while the checks run.
await runScript('art/build.mjs', '--all')
await Promise.all(checks)
await runTests('app', 'node')
// The end-to-end tests run alone, because they fail if the app is too slow.
await runTests('walks')

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)
