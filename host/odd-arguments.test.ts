/*
 * Feeds values of the wrong kind to the registered bridge operations and looks only at how they
 * fail: a clear refusal passes, as does an answer, but the wording of a JavaScript type error
 * counts as a fault. The setup gives the handlers a temporary folder, a silent console and a fetch
 * that fails, and the teardown undoes all of it. Faults are gathered over the whole run and
 * compared once at the end, so a single run names each operation that stumbled.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { readBuildConfig } from '../bridge/build-config'
import { requestNames } from '../bridge/operations'
import { createHandlers } from './handlers'
import type { HostContext } from './host-context'
import { registerOperations } from './register-operations'
import { createHostJobs } from './state/host-jobs'
import { createSettingsStore } from './state/settings'

let root: string
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'odd-'))
  // On POSIX systems os.homedir() follows HOME, so what is written under the home folder lands in
  // the one that afterAll deletes.
  vi.stubEnv('HOME', root)
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => {})
  }
  // Being no TypeError with a cause, this error passes through httpRequest unchanged and does not
  // become a TransportFailure.
  vi.stubGlobal('fetch', async () => {
    // No broken connection, or the syncs would try again for a while.
    throw new Error('no network here')
  })
})
afterAll(async () => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  await rm(root, { recursive: true, force: true })
})

/** The words of a program that stumbled instead of looking at what it was given. */
const stumbled = /cannot read prop|cannot destructure|is not a function|not iterable/i

test('whatever a page passes, an operation answers or says what is wrong', async () => {
  const handlers = createHandlers()
  registerOperations(handlers.table, {
    identity: { name: 'x', version: '1', packaged: true },
    buildConfig: readBuildConfig({}),
    userDataFolder: root,
    resourcesFolder: root,
    settings: createSettingsStore({
      userDataFolder: root,
      defaultFeedUrl: '',
      retiredFeedUrl: '',
    }),
    jobs: createHostJobs(),
    shell: {
      handleScheme() {},
      on() {},
      chooseFolder: async () => null,
      chooseFiles: async () => [],
      chooseSavePath: async () => null,
      openFolder: async () => '',
      revealFile: async () => {},
    },
    sendToEveryWindow() {},
  } as unknown as HostContext)

  // Among these, 'a\0b' is a string that Node refuses as a file path, and { toString: 1 } throws
  // as soon as it is put into a text.
  const odd: unknown[] = [
    undefined,
    null,
    5,
    'a\0b',
    '',
    [null],
    { toString: 1 },
    new Uint8Array(1),
  ]
  const faults: string[] = []
  // A start of the game has a test of its own.
  const others = ['launchGame']
  for (const name of requestNames.filter(name => !others.includes(name))) {
    for (const value of odd) {
      // The value is given three times so that an operation's second and third parameters are odd
      // as well. Success becomes '', which the pattern never matches.
      const failure = await handlers
        .call({ send() {} }, name, [value, value, value])
        .then(() => '')
        .catch(error => (error instanceof Error ? error.message : `not an error: ${error}`))
      if (stumbled.test(failure)) faults.push(`${name}(${JSON.stringify(value)}): ${failure}`)
    }
  }
  expect(faults).toEqual([])
})
