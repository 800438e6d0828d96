// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { FakeAnswers } from '../../../bridge/fake-bridge'
import { loginRefusedCode } from '../../../bridge/server-unreachable'
import type { HostJob } from '../../../bridge/types/host-job'
import type { RecookCandidate, RecookOutcome } from '../../../bridge/types/ue5'
import { expiredLogin } from '../../frame/password-needed'
import { saveSession } from '../../frame/session'
import { openAt, testAccount } from '../../frame/test-app'
import CourseEngineUpgrades from './course-engine-upgrades'
import { upgradeLog } from './upgrade-log'

/**
 * An outdated course that can be rebuilt either way and has no rebuild waiting. Tests override
 * only what their case is about.
 */
const candidate = (courseId: string, more: Partial<RecookCandidate> = {}): RecookCandidate => ({
  courseId,
  courseTitle: `Course ${courseId}`,
  versionId: `${courseId}-v`,
  versionNumber: 2,
  engineVersion: '5.7',
  upToDate: false,
  canAutoUpgrade: true,
  canPakRebuild: true,
  hasLocalPlugin: false,
  ...more,
})

/**
 * With the project installed and the update check failing, ensurePlotwrightProject returns without
 * a download, so these tests need no answer for syncProject.
 */
const ready: FakeAnswers = {
  getInstallState: () => ({ installDir: '', installed: true, installedVersion: '1', fileCount: 1 }),
  checkForUpdate: () => Promise.reject(new Error('offline')),
}

/**
 * The answers of a test come last in the spread and so replace the ready ones, as the cancelling
 * test does with checkForUpdate.
 */
const openPage = (answers: FakeAnswers, role = 'admin') =>
  openAt('/', <CourseEngineUpgrades />, {
    accounts: [testAccount('a', role)],
    platform: 'win32',
    answers: { ...ready, ...answers },
  })

test('only administrators get to see the courses', async () => {
  const page = await openPage({}, 'player')
  await page.shows('Admin access required.')
  await page.close()
})

/**
 * The position that progress words carry. Its index 1 and total 2 are what the button shows as
 * "Rebuilding 1/2".
 */
const course = { index: 1, total: 2, courseId: 'A', courseTitle: 'Course A' }
const good = { courseId: 'A', courseTitle: 'Course A', ok: true, prepared: true, plugin: 'A_v2' }
const rebuild: HostJob = { id: 1, kind: 'upgradeRebuild', hasEnded: false, news: [] }

test('a run tells its progress, keeps what came of it, and publishes only what was reviewed', async () => {
  // B has a rebuild waiting, so it is the one that counts as reviewed once both are ticked.
  // Without an archived source it also has to fall back to the pak method.
  const items = [candidate('A'), candidate('B', { pendingPlugin: 'B_v2', canAutoUpgrade: false })]
  // Holds the resolver of the pending run, so the test can look at the page in mid-run and decide
  // itself when the answer comes.
  let finish = (_: { outcomes: RecookOutcome[] }) => {}
  const page = await openPage({
    recookScan: () => ({ targetEngine: '5.8', items }),
    recookRun: () =>
      new Promise(resolve => {
        finish = resolve
      }),
  })
  await page.shows('2 course(s), 2 need upgrading')
  for (const tick of document.querySelectorAll('input[type=checkbox]')) await page.click(tick)
  await page.shows('Rebuild 2 selected')
  await page.shows('Publish 1 reviewed')
  await page.click(page.button('Rebuild 2 selected'))
  const calls = () => page.fake.calls.filter(({ name }) => name === 'recookRun')
  await page.until(() => calls().length > 0, 'the run')
  // The first argument, the login, is left out. Course ids go out as they are, but the methods are
  // keyed by the id in lower case.
  expect(calls()[0]!.args.slice(1)).toEqual([['A', 'B'], { a: 'source', b: 'pak' }, 'prepare'])

  page.fake.emit('hostJobs', [rebuild])
  page.fake.emit('recookProgress', { phase: 'line', ...course, line: '[Course A] starting' })
  page.fake.emit('recookProgress', { phase: 'courseDone', ...course, outcome: good })
  await page.shows('Rebuilding 1/2')
  await page.shows('✓ rebuilt — review in editor')
  expect(page.find('[aria-label="Log of the run"]').textContent).toMatch(
    /^\[Course A\] starting\n✓ Course A: rebuilt/,
  )
  page.fake.emit('hostJobs', [])
  // A succeeded and B failed, which makes 1 of 2 in the toast.
  finish({ outcomes: [good, { ...good, courseId: 'B', ok: false }] })
  await page.shows('Rebuild done: 1/2 ready for review')
  // Nothing stays ticked after the run, not even B, which failed, while the outcome of A remains
  // in its row.
  await page.shows('Rebuild 0 selected')
  expect(page.text()).toContain('✓ rebuilt — review in editor')
  await page.close()
})

test('after a login that expired between two courses, a run goes on with the second one', async () => {
  const runs: string[][] = []
  const page = await openPage({
    recookScan: () => ({ targetEngine: '5.8', items: [candidate('A'), candidate('B')] }),
    recookRun: (_auth: unknown, courseIds: string[]) => {
      // The first call reports A as done and is then refused for its login; the second answers for
      // B alone.
      runs.push(courseIds)
      if (runs.length > 1) return { outcomes: [{ ...good, courseId: 'B' }] }
      page.fake.emit('recookProgress', { phase: 'courseDone', ...course, outcome: good })
      throw Object.assign(new Error('{"error":"expired"}'), { code: loginRefusedCode })
    },
  })
  await page.shows('2 course(s), 2 need upgrading')
  for (const tick of document.querySelectorAll('input[type=checkbox]')) await page.click(tick)
  await page.click(page.button('Rebuild 2 selected'))
  await page.until(() => expiredLogin.get() === 'asking', 'the question')
  // The new token has to be stored before the question is cleared, because clearing it lets the
  // run go on.
  saveSession({ ...testAccount('a', 'admin'), tokens: { accessToken: 'new' } })
  expiredLogin.set(null)
  // The last answer holds one outcome, so 2/2 comes about only if A's outcome from the progress of
  // the first attempt is kept and added.
  await page.shows('Rebuild done: 2/2 ready for review')
  expect(runs).toEqual([['A', 'B'], ['B']])
  await page.close()
})

test('a run that goes on while the page is loaded again is in sight, and can be ended', async () => {
  const line = { phase: 'line', ...course, line: 'downloading' }
  const page = await openPage({
    recookScan: () => ({ targetEngine: '5.8', items: [candidate('A')] }),
    // Stands for a job that was running before the page opened. Its past news must give both the
    // position on the button and the line in the log, as nothing is emitted here.
    listHostJobs: () => [{ ...rebuild, news: [{ at: 0, word: line }] }],
    cancelRecook: () => undefined,
  })
  await page.shows('Rebuilding 1/2')
  await page.shows('[Course A] downloading')
  await page.click(page.button('Cancel'))
  expect(page.fake.calls.at(-1)?.name).toBe('cancelRecook')
  await page.close()
})

test('a run that is cancelled while the project is still being looked at does not start', async () => {
  let answer = () => {}
  const page = await openPage({
    recookScan: () => ({ targetEngine: '5.8', items: [candidate('A')] }),
    // The check stays open until the test calls answer, which leaves time to cancel between the
    // click on Rebuild and the call of recookRun.
    checkForUpdate: () =>
      new Promise((_, reject) => {
        answer = () => reject(new Error('offline'))
      }),
    recookRun: () => ({ outcomes: [] }),
    cancelRecook: () => undefined,
  })
  await page.shows('1 course(s)')
  await page.click(page.find('input[type=checkbox]'))
  await page.click(page.button('Rebuild 1 selected'))
  await page.click(page.button('Cancel'))
  // A failed check counts as no update, so from here the run would start if the cancelling were
  // forgotten.
  answer()
  // The idle label is back and the course is still ticked.
  await page.shows('Rebuild 1 selected')
  expect(page.fake.calls.some(({ name }) => name === 'recookRun')).toBe(false)
  await page.close()
})

test('a line has its course once, and the log its latest 201 lines', () => {
  const told = (line: string) => ({ phase: 'line', total: 1, courseTitle: 'A', line }) as const
  // A line that already begins with its course in brackets gets no second prefix.
  expect(upgradeLog([told('cooking'), told('[A] cooking')])).toEqual(['[A] cooking', '[A] cooking'])
  const log = upgradeLog(Array.from({ length: 300 }, (_, index) => told(`${index + 1}`)))
  // Of 300 lines the first 99 are dropped, so the log begins with number 100.
  expect([log.length, log[0]]).toEqual([201, '[A] 100'])
})
