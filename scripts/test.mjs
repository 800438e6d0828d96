// `npm test`: everything from a fresh checkout to one line that counts.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installPrograms } from './install-programs.mjs'
import { installPackages, root } from './set-up.mjs'

// Each step sets its own mode; one from outside would stay, and break the others.
delete process.env.NODE_ENV
await installPackages()
// A snap may not write to the homes that the tests make.
installPrograms({ needed: ['chromium', 'xvfb', 'gdal-bin', 'proj-bin'], snaps: false })

const reports = mkdtempSync(join(tmpdir(), 'tesk-tests-'))
let passed = 0
let failed = 0

// npm's commands for these are scripts, which Windows starts only in a shell; Node starts them anywhere.
const programs = {
  tsc: 'typescript/bin/tsc',
  biome: '@biomejs/biome/bin/biome',
  vitest: 'vitest/vitest.mjs',
}

function step(title, args) {
  console.log(`\n== ${title}`)
  const [program, ...rest] = args
  const file = join(root, 'node_modules', programs[program])
  return spawnSync(process.execPath, [file, ...rest], { cwd: root, stdio: 'inherit' }).status === 0
}

function check(title, args) {
  if (step(title, args)) passed++
  else failed++
}

/** Runs one group of tests and adds up its report; a run without one counts as failed. */
function tests(title, project) {
  const report = join(reports, `${project}.json`)
  const args = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const fine = step(title, ['vitest', 'run', '--project', project, ...args])
  try {
    const counted = JSON.parse(readFileSync(report, 'utf8'))
    passed += counted.numPassedTests
    failed += counted.numFailedTests
    if (!fine && counted.numFailedTests === 0) failed++
  } catch {
    failed++
  }
}

check('Types', ['tsc', '-p', 'tsconfig.json'])
check('Types of the course model', ['tsc', '-p', 'tsconfig.course.json'])
check('Types of the plain JavaScript', ['tsc', '-p', 'tsconfig.javascript.json'])
check('Lint', ['biome', 'check', '--error-on-warnings'])
tests('Unit tests', 'unit')

// In a process of its own: a build leaves its process in production mode.
console.log('\n== Build')
const built = spawnSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' })
if (built.status !== 0) failed++
tests('The whole program', 'e2e')

console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed > 0 ? 1 : 0)
