// @vitest-environment happy-dom
import { act } from 'react'
import { Link, Route, Routes } from 'react-router'
import { expect, test, vi } from 'vitest'
import { serverUnreachable } from '../../bridge/server-unreachable'
import { GameStatusProvider } from '../frame/game-status/game-status-provider'
import { expiredLogin, forgetRefusedLogin } from '../frame/password-needed'
import { saveSession } from '../frame/session'
import { openAt, testAccount } from '../frame/test-app'
import { CourseCardPart } from '../play/course/course-card-part'
import type { CoursePick } from '../play/directory/course-pick'
import { ChallengesPage } from './competitions/challenges-page'
import { TournamentsPage } from './competitions/tournaments-page'
import { RangeSessionRoute } from './range/range-session-page'
import { RoundPage } from './round/round-page'
import { answerServer, holeShots, playedRound } from './shared/player.fixture'
import { StatsPage } from './stats/stats-page'

const pages = (
  <GameStatusProvider>
    <Routes>
      <Route path="/app/stats" element={<StatsPage />} />
      <Route path="/app/rounds/:roundId" element={<RoundPage />} />
      <Route path="/app/range-sessions/:sessionId" element={<RangeSessionRoute />} />
      <Route path="/app/tournaments" element={<TournamentsPage />} />
      <Route path="/app/challenges" element={<ChallengesPage />} />
    </Routes>
  </GameStatusProvider>
)

const installed = {
  getGameInstallState: () => ({
    installDir: '/games',
    installed: true,
    installedVersion: '1.4.0',
    fileCount: 1,
  }),
  checkGameUpdate: () => ({
    installedVersion: '1.4.0',
    latestVersion: '1.4.0',
    hasUpdate: false,
    changedFiles: 0,
    removedFiles: 0,
    downloadBytes: 0,
  }),
  launchGame: () => ({ launched: true }),
}

const open = (address: string, options: Parameters<typeof openAt>[2] = {}) =>
  openAt(address, pages, { accounts: [testAccount('a')], ...options })

const detail = (round: ReturnType<typeof playedRound>) => ({
  round,
  differential: null,
  countsTowardIndex: false,
  handicapExclusion: null,
})

const summary = (number: number) => ({
  id: `r${number}`,
  startedAt: '2026-05-04T10:00:00Z',
  completedAt: '2026-05-04T14:00:00Z',
  courseName: `Course ${number}`,
})

const division = (given: object = {}) => ({
  eventDivisionId: 'd1',
  name: 'Open',
  teeId: 'Blue',
  minIndex: null,
  eligibility: { eligible: true },
  ...given,
})
const event = (given: object) => ({
  id: 'e1',
  seasonId: 's1',
  branch: 'tour',
  tier: 'standard',
  name: 'Classic',
  clubName: 'Great Heath',
  courseName: 'Great Heath',
  directoryCourseId: 'c1',
  roundCount: 2,
  opensAt: '2026-05-04T00:00:00Z',
  closesAt: '2026-05-10T23:59:00Z',
  rounds: [
    { roundNumber: 1, pinSelectionMode: 'random', windSpeed: 'breezy' },
    { roundNumber: 2, pinSelectionMode: 'sunday', directoryCourseId: 'c2' },
  ],
  divisions: [division(given)],
})

const challenge = {
  id: 'ch1',
  name: 'Long one',
  type: 'longDrive',
  courseName: null,
  courseKind: 'builtin',
  closesAt: null,
  settings: { windSpeed: 'noWind' },
  lockClub: true,
  forcedClub: 'PitchingWedge',
  players: 1,
  stations: [],
  viewer: {
    runs: 1,
    bestScore: null,
    rank: null,
    lastRun: { verdict: 'rejected', reason: null },
  },
}

test.each([
  { address: '/app/stats', told: "Your stats couldn't be loaded." },
  {
    address: '/app/rounds/r1',
    told: "This round couldn't be loaded.",
    refused: 'Round not found.',
  },
  {
    address: '/app/range-sessions/r1',
    told: "This session couldn't be loaded.",
    refused: 'Session not found.',
  },
  { address: '/app/tournaments', told: "The events couldn't be loaded." },
  { address: '/app/challenges', told: "The challenges couldn't be loaded." },
])('$address says that the server is away, and neither "none" nor "not found"', async page => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  const app = await open(page.address)
  await app.shows(`${page.told} ${serverUnreachable}`)
  expect(app.text()).not.toMatch(/not found|\bno\b.*\b(yet|open)/i)
  answerServer({})
  await app.click(app.button('Try again'))
  await app.shows(page.refused ?? 'Nothing at')
})

const overview = { 'GET /api/stats/overview': {} }

test('after the only round of the last page is deleted, the page before it and the new handicap show', async () => {
  const rounds = Array.from({ length: 21 }, (_, index) => summary(index + 1))
  const server = answerServer({
    ...overview,
    'GET /api/stats/rounds-summary': (_: unknown, { searchParams }: URL) => {
      const offset = Number(searchParams.get('offset'))
      return { items: rounds.slice(offset, offset + 20), total: rounds.length }
    },
    'GET /api/tournaments/handicap': () => ({
      tour: { handicapIndex: rounds.length / 10, holesToEstablish: 0 },
    }),
    'DELETE /api/rounds/r21': () => {
      rounds.pop()
      return {}
    },
  })
  const app = await open('/app/stats')
  await app.shows('Page 1 of 2')
  await app.click(app.button('Next'))
  await app.shows('Course 21')
  await app.shows('Tournament Handicap2.1')
  await app.click(app.find('[title^="Delete the Course 21"]'))
  await app.shows('This permanently deletes the Course 21 on')
  const dialog = document.querySelector('[role=alertdialog]')!
  await app.click([...dialog.querySelectorAll('button')].at(-1)!)
  await app.shows('Course 20')
  await app.shows('Tournament Handicap2.0')
  expect(app.text()).not.toContain('No rounds yet')
  expect(server.asked('DELETE /api/rounds/r21')).toHaveLength(1)
  expect(app.address()).toBe('/app/stats')
})

test('from a page of rounds that could not be read, the player gets back', async () => {
  answerServer({
    ...overview,
    'GET /api/stats/rounds-summary': (_: unknown, { searchParams }: URL) =>
      searchParams.get('offset') === '0' ? { items: [summary(1)], total: 21 } : undefined,
  })
  const app = await open('/app/stats')
  await app.shows('Page 1 of 2')
  await app.click(app.button('Next'))
  await app.shows("Your rounds couldn't be loaded.")
  await app.click(app.button('Previous'))
  await app.shows('Course 1')
})

test.each([
  {
    address: '/app/tournaments',
    lists: {
      'GET /api/tournaments/current': { events: [event({})], upcoming: [] },
      'GET /api/tournaments/seasons/s1/standings': { divisions: [] },
    },
    board: 'GET /api/tournaments/event-divisions/d1/leaderboard',
  },
  {
    address: '/app/challenges',
    lists: { 'GET /api/challenges/current': { challenges: [challenge], season: null } },
    board: 'GET /api/challenges/ch1/leaderboard',
  },
])(
  'a page of a leaderboard at $address that fails can be left',
  async given => {
    const { address, lists, board } = given
    const firstPage = {
      entries: [{ entryId: 'e', runId: 'r', userId: 'u', displayName: 'Ann Early', rounds: [] }],
      total: 60,
      roundCount: 1,
    }
    answerServer({
      ...lists,
      [board]: (_: unknown, { searchParams }: URL) =>
        searchParams.get('offset') === '0' ? firstPage : undefined,
    })
    const app = await open(address)
    await app.shows('Leaderboard')
    await app.click(app.button('Leaderboard'))
    await app.shows('Ann Early')
    await app.click(app.button('Next'))
    await app.shows("The leaderboard couldn't be loaded.")
    expect(app.text()).not.toContain('Ann Early')
    await app.click(app.button('Previous'))
    await app.shows('Ann Early')
  },
  20_000,
)

test('each measured swing leads to the round or range session that it was made in', async () => {
  const swing = (id: string, isPractice: boolean) => ({
    id,
    roundId: `of-${id}`,
    shotAt: '2026-05-04T10:00:00Z',
    isPractice,
  })
  const swingMetrics = [swing('drive', false), swing('warm-up', true)]
  answerServer({ ...overview, 'GET /api/stats/swing-metrics': { items: swingMetrics } })
  const app = await open('/app/stats')
  await app.shows('Show the numbers')
  await app.click(app.button('Show the numbers'))
  const dates = document.querySelectorAll('[aria-label="Swing numbers by shot"] a')
  expect([...dates].map(date => date.getAttribute('href'))).toEqual([
    '/app/rounds/of-drive',
    '/app/range-sessions/of-warm-up',
  ])
})

test('a deleted round is left before anyone asks for it again', async () => {
  const server = answerServer({
    'GET /api/rounds/r1': detail(playedRound()),
    'DELETE /api/rounds/r1': {},
  })
  const app = await open('/app/rounds/r1')
  await app.shows('Round Detail')
  await app.click(app.button('Delete Round'))
  server.answers['GET /api/rounds/r1'] = undefined
  await app.click(app.button('Delete'))
  await app.goesTo('/app/stats')
  await app.shows("Your stats couldn't be loaded.")
  expect(server.asked('GET /api/rounds/r1')).toHaveLength(1)
})

test('a round that is deleted after its page was left, by a request sent twice, leaves the list', async () => {
  const rounds = [summary(1)]
  let answerSecond = () => {}
  answerServer({
    ...overview,
    'GET /api/rounds/r1': detail(playedRound()),
    'GET /api/stats/rounds-summary': () => ({ items: [...rounds], total: rounds.length }),
    'DELETE /api/rounds/r1': () =>
      new Promise<void>(resolve => {
        answerSecond = resolve
      }),
  })
  const app = await open('/app/rounds/r1')
  await app.shows('Round Detail')
  await app.click(app.button('Delete Round'))
  await app.click(app.button('Delete'))
  await app.click(app.button('Cancel'))
  await app.click(app.link('Back to Stats'))
  await app.shows('Course 1')
  rounds.pop()
  answerSecond()
  await app.shows('No rounds yet')
})

test('an edited shot keeps what another machine has changed of it', async () => {
  const server = answerServer({
    'GET /api/rounds/r1': detail(playedRound()),
    'PATCH /api/rounds/r1/shots/h1s1': {},
  })
  const app = await open('/app/rounds/r1')
  await app.shows('Edit')
  await app.click(app.button('Edit'))
  const half = holeShots({ clubUsed: '7I', swingLength: 'half' })
  server.answers['GET /api/rounds/r1'] = detail(playedRound({ shots: half }))
  await app.click(app.find('[role=alertdialog] [type=checkbox]'))
  await app.click(app.button('Save'))
  await app.until(() => !document.querySelector('[role=alertdialog]'), 'the end of the edit')
  expect(server.asked('PATCH /api/rounds/r1/shots/h1s1').map(({ body }) => body)).toEqual([
    { clubUsed: '7I', ignored: true, swingLength: 'half' },
  ])
})

test('shots that were discarded unheard are not offered to be restored', async () => {
  const server = answerServer({
    'GET /api/rounds/r1': detail(playedRound()),
    'PATCH /api/rounds/r1/shots': () => {
      server.answers['GET /api/rounds/r1'] = detail(
        playedRound({ shots: holeShots({ ignored: true }) }),
      )
      throw new TypeError('lost')
    },
  })
  const app = await open('/app/rounds/r1')
  await app.shows('Edit')
  await app.click(app.find('[aria-label="Select shot 1"]'))
  await app.click(app.button('Discard 1'))
  await app.until(() => !document.querySelector('[role=toolbar]'), 'the shots to be read again')
})

test('a round under way says so, and asks for no record', async () => {
  const shots = holeShots({}, { isPutt: true, distanceToPinAfter: 0 }, { holeNumber: 2 })
  const holes = [1, 2].map(holeNumber => ({ id: `h${holeNumber}`, holeNumber, pinX: 0, pinY: 0 }))
  const server = answerServer({
    'GET /api/rounds/r1': detail(playedRound({ completedAt: null, shots, holes })),
  })
  const app = await open('/app/rounds/r1')
  await app.shows('Live')
  // The second hole counts in the total alone.
  await app.shows('3-2 (Par 0)')
  await app.shows('GIR1/1')
  const marks = document.querySelectorAll('[aria-label=Scorecard] [data-score]')
  expect([...marks].map(({ textContent }) => textContent)).toEqual(['2'])
  expect(server.asked('GET /api/rounds/r1/record')).toEqual([])
})

test('a nine without pars on its card counts fours, and has no back', async () => {
  const card = {
    holes: [1, 2].map(number => ({ number, par: null, yardages: [] })),
    teeBoxes: [],
  }
  answerServer({ 'GET /api/rounds/r1': { ...detail(playedRound()), card } })
  const app = await open('/app/rounds/r1')
  await app.shows('2-2 (Par 8)')
  await app.shows('Back 9--Total Putts')
})

const cardOfFive = {
  holes: [{ number: 1, par: 4, yardages: [{ teeId: 'White', yardage: 480, par: 5 }] }],
  teeBoxes: [{ teeId: 'White', color: { r: 1, g: 1, b: 1 } }],
}

test('the card of a course that a player built is the same on the course and on its round', async () => {
  const { answers } = answerServer({
    'GET /api/rounds/r1': detail(playedRound({ courseKind: 'user' })),
    'GET /api/courses/c1': { course: cardOfFive },
  })
  const place = { versionId: 'c1', directoryId: null } as CoursePick
  const app = await openAt(
    '/app/play',
    <>
      <Link to="/app/rounds/r1">Its round</Link>
      <Link to="/app/play">Its course</Link>
      <Routes>
        <Route
          path="/app/play"
          element={
            <CourseCardPart place={place} record={null} build={undefined} isRecordsShown={false} />
          }
        />
        <Route path="/app/rounds/:roundId" element={<RoundPage />} />
      </Routes>
    </>,
    { accounts: [testAccount('a')] },
  )
  await app.shows('480')
  // Either page has to do with what the other one read.
  delete answers['GET /api/courses/c1']
  await app.click(app.link('Its round'))
  await app.shows('2-3 (Par 5)')
  await app.click(app.link('Its course'))
  await app.shows('as built by')
})

test('a round whose tee the card writes in capitals has its par and its yards', async () => {
  const [hole] = cardOfFive.holes
  const card = {
    holes: [{ ...hole, yardages: [{ teeId: 'WHITE', yardage: 480, par: 5 }] }],
    teeBoxes: [{ ...cardOfFive.teeBoxes[0], teeId: 'WHITE' }],
  }
  answerServer({ 'GET /api/rounds/r1': { ...detail(playedRound()), card } })
  const app = await open('/app/rounds/r1')
  await app.shows('Par 5480 yds')
  expect(app.find('[aria-label=Scorecard]').textContent).toContain('WHITE480')
})

test('a session under way counts what was struck, gets its clips and outlives a failed read', async () => {
  const session = playedRound({
    id: 's1',
    isPractice: true,
    completedAt: null,
    shots: holeShots({ carryYards: 200 }, { clubUsed: null }, { isPutt: true }, { isMock: true }),
  })
  const server = answerServer({ 'GET /api/rounds/s1': detail(session) })
  const app = await open('/app/range-sessions/s1')
  await app.shows('Shots: 2Clubs: 2')
  const clip = { id: 'film', shotId: 'h1s1', view: 'Side View' }
  server.answers['GET /api/rounds/s1/clips'] = { clips: [clip] }
  server.answers['GET /api/rounds/s1'] = undefined
  await app.until(() => server.asked('GET /api/rounds/s1').length > 1, 'the next read')
  await app.shows('Side')
  let steps = 0
  await app.until(() => ++steps > 5, 'the failed answer')
  expect(app.text()).toContain('Practice Session')
}, 20_000)

const round = (roundNumber: number, verdict: string | null, given = {}) => ({
  roundNumber,
  roundId: `round-${roundNumber}`,
  verdict,
  strokes: 74,
  toPar: 2,
  ...given,
})
const entered = (...rounds: object[]) => ({
  entry: { entryId: 'entry-1', status: 'active', rounds },
})

test('a visitor sees the events, and no buttons to play them', async () => {
  answerServer({
    'GET /api/tournaments/current': { events: [event({})], upcoming: [] },
    'GET /api/tournaments/seasons/s1/standings': { divisions: [] },
  })
  const app = await open('/app/tournaments', { accounts: [] })
  await app.shows('R1: Random pins, breezy · R2: Sunday pins')
  expect(app.text()).toContain('Sign in to register. Leaderboards are open to everyone.')
  await app.shows('No points yet this season.')
  expect(() => app.button('Register')).toThrow()
})

test('a refused registration says why, until the next one succeeds', async () => {
  const events = [event({})]
  const server = answerServer({ 'GET /api/tournaments/current': () => ({ events: [...events] }) })
  const app = await open('/app/tournaments')
  await app.shows('Register')
  await app.click(app.button('Register'))
  await app.shows('Nothing at POST')
  server.answers['POST /api/tournaments/event-divisions/d1/entries'] = () => {
    events[0] = event(entered())
    return {}
  }
  await app.click(app.button('Register'))
  await app.shows('Registered — no rounds yet.')
  expect(document.querySelector('article [role=alert]')).toBeNull()
})

test('a round that waits to be finished is resumed, without a new one', async () => {
  const rounds = [round(1, 'verified'), round(2, null)]
  const server = answerServer({
    'GET /api/tournaments/current': { events: [event(entered(...rounds))] },
  })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows('R1 74 (+2) · R2 in progress')
  const isReady = () => !app.button('Resume round 2').hasAttribute('disabled')
  await app.until(isReady, 'the game')
  forgetRefusedLogin('token-a')
  expiredLogin.set('put off')
  await app.click(app.button('Resume round 2'))
  await app.until(() => expiredLogin.get() === 'asking', 'the question')
  await act(async () => expiredLogin.set('put off'))
  await app.until(isReady, 'the end of the press')
  saveSession(testAccount('a again'))
  expiredLogin.set(null)
  await app.click(app.button('Resume round 2'))
  expect(app.fake.calls.filter(({ name }) => name === 'launchGame')).toEqual([
    { name: 'launchGame', args: [{ directoryCourseId: 'c2', tournamentRoundId: 'round-2' }] },
  ])
  expect(server.asked('POST /api/tournaments/entries/entry-1/rounds')).toEqual([])
})

test('the next round is made by the server and started in the game', async () => {
  const rejected = round(1, 'rejected', { reason: 'mulligan_used' })
  const server = answerServer({
    'GET /api/tournaments/current': { events: [event(entered(rejected))] },
    'POST /api/tournaments/entries/entry-1/rounds': { roundId: 'new', directoryCourseId: 'c2' },
  })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows("R1 didn't count: a mulligan was taken")
  await app.until(() => !app.button('Start round 2').hasAttribute('disabled'), 'the game')
  const start = app.button('Start round 2')
  await act(async () => {
    for (const detail of [1, 2]) {
      start.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
    }
  })
  await app.until(() => app.fake.calls.some(({ name }) => name === 'launchGame'), 'the launch')
  expect(app.fake.calls.find(({ name }) => name === 'launchGame')!.args).toEqual([
    { directoryCourseId: 'c2', tournamentRoundId: 'new' },
  ])
  expect(server.asked('POST /api/tournaments/entries/entry-1/rounds')).toHaveLength(1)
})

test('a round that was begun on another machine is resumed, and no other one is begun', async () => {
  const server = answerServer({ 'GET /api/tournaments/current': { events: [event(entered())] } })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows('Start round 1')
  await app.until(() => !app.button('Start round 1').hasAttribute('disabled'), 'the game')
  server.answers['GET /api/tournaments/current'] = { events: [event(entered(round(1, null)))] }
  await app.click(app.button('Start round 1'))
  await app.shows('Resume round 1')
  expect(app.text()).toContain('Round 1 was already started on another machine.')
  expect(server.asked('POST /api/tournaments/entries/entry-1/rounds')).toEqual([])
})

test('no round is begun while the game is being updated', async () => {
  answerServer({ 'GET /api/tournaments/current': { events: [event(entered())] } })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows('Start round 1')
  const isOffered = () => !app.button('Start round 1').hasAttribute('disabled')
  await app.until(isOffered, 'the game')
  const counts = { filesDone: 0, filesTotal: 2, bytesDone: 0, bytesTotal: 2 }
  const hear = (phase: 'downloading' | 'done') =>
    act(async () => app.fake.emit('gameSyncProgress', { phase, ...counts }))
  await hear('downloading')
  await app.shows('The game is still downloading')
  expect(isOffered()).toBe(false)
  await hear('done')
  expect(isOffered()).toBe(true)
})

test('a round that is still being begun is not begun again from the page opened anew', async () => {
  let answer = () => {}
  const begun = new Promise<void>(resolve => {
    answer = resolve
  })
  const server = answerServer({
    'GET /api/tournaments/current': { events: [event(entered())] },
    'POST /api/tournaments/entries/entry-1/rounds': async () => {
      await begun
      return { roundId: 'new', directoryCourseId: 'c2' }
    },
  })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows('Start round 1')
  const isOffered = () => !app.button('Start round 1').hasAttribute('disabled')
  await app.until(isOffered, 'the game')
  await app.click(app.button('Start round 1'))
  for (const tab of ['Par 3', 'Tour']) await app.click(app.button(tab))
  await app.shows('Start round 1')
  expect(isOffered()).toBe(false)
  answer()
  await app.until(isOffered, 'the launch')
  expect(server.asked('POST /api/tournaments/entries/entry-1/rounds')).toHaveLength(1)
})

test('a round begun for a player who has switched since waits in their name', async () => {
  const server = answerServer({
    'GET /api/tournaments/current': { events: [event(entered())] },
    'POST /api/tournaments/entries/entry-1/rounds': async () => {
      await Promise.resolve()
      saveSession(testAccount('b'))
      return { roundId: 'new', directoryCourseId: 'c2' }
    },
  })
  const app = await open('/app/tournaments', { platform: 'linux', answers: installed })
  await app.shows('Start round 1')
  await app.until(() => !app.button('Start round 1').hasAttribute('disabled'), 'the game')
  await app.click(app.button('Start round 1'))
  await app.until(() => server.asked('GET /api/tournaments/current').length > 1, 'the next read')
  expect(app.fake.calls.filter(({ name }) => name === 'launchGame')).toEqual([])
})

test('a challenge on a built-in range starts the game without a course', async () => {
  answerServer({
    'GET /api/challenges/current': { challenges: [challenge], season: null },
    'POST /api/challenges/ch1/runs': { runId: 'run', courseId: 'range' },
  })
  const app = await open('/app/challenges', { platform: 'linux', answers: installed })
  await app.shows('No wind · 80°F · Pitching Wedge only')
  expect(app.text()).toContain('1 run, none counted yet')
  expect(app.text()).toContain("Your last run didn't count: Rejected.")
  expect(app.text()).toContain('No weekly challenge is open right now.')
  await app.until(() => !app.button('Play again').hasAttribute('disabled'), 'the game')
  await app.click(app.button('Play again'))
  await app.until(() => app.fake.calls.some(({ name }) => name === 'launchGame'), 'the launch')
  expect(app.fake.calls.find(({ name }) => name === 'launchGame')!.args).toEqual([
    { challengeRunId: 'run' },
  ])
})
