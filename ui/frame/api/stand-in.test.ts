// @vitest-environment happy-dom
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import type { DraftChange } from '../../../course/draft/changes/draft-change'
import type { RowEdit } from '../../../course/draft/shapes/row-edits'
import type { Ring } from '../../../course/geometry/point'
import { type StandIn, startStandIn } from '../../../dev/stand-in/start'
import { getSession, saveSession } from '../session'

/** The real client against the stand-in server, so that their shapes cannot drift apart. */
const server: StandIn = await startStandIn({ port: 0 })
// Has to happen before the client modules load. Static imports are run ahead of the module's own
// code, which is why the client comes in through `await import` below, once the server has started
// and its address is known.
vi.stubGlobal('__TESK_BUILD__', { apiBaseUrl: server.address })
const { authApi } = await import('./auth')
const {
  profileApi,
  announcementsApi,
  challengesApi,
  releaseNotesApi,
  directoryApi,
  courseHistoryApi,
  roundsApi,
  statsApi,
  tournamentsApi,
} = await import('./server')
const { publicRequest } = await import('./request')

// Many tests below provoke refusals on purpose, and what is written to `console.error` would fill
// the test output.
vi.spyOn(console, 'error').mockImplementation(() => {})
// Both sides start afresh: the server forgets published shapes, rounds and favourites, and the
// browser its stored login. Without this the fixed counts below would depend on the order of the
// tests.
beforeEach(() => {
  server.reset()
  localStorage.clear()
})
afterAll(() => server.close())

/**
 * Signing in again needs no sign-out in between, and tests use that to change the player halfway.
 */
const signIn = (who = 'player') => authApi.login(`${who}@tesk.test`, 'teskgolf')

test('a new player registers, confirms the address and signs in', async () => {
  const player = { displayName: 'Jo', email: 'Jo@tesk.test', password: 'long enough' }
  expect(await authApi.register(player)).toEqual({ emailVerification: { required: true } })
  const unconfirmed = { status: 403, code: 'email_not_verified' }
  // The login must fail before the confirmation and succeed after it with the same address and
  // password, which shows that the confirmation alone made the difference.
  await expect(authApi.login(player.email, player.password)).rejects.toMatchObject(unconfirmed)

  await authApi.requestEmailVerification(player.email)
  await authApi.login(player.email, player.password)
  expect((await profileApi.getMine()).user.displayName).toBe('Jo')
})

test('a wrong current password does not sign the player out', async () => {
  await signIn()
  // The status matters: 400 speaks of a wrong entry, while 401 is what an expired login gets. The
  // session therefore has to be there afterwards.
  await expect(authApi.changePassword('wrong', 'new password')).rejects.toMatchObject({
    status: 400,
  })
  expect(getSession()?.user.id).toBe('player-1')
})

test('administrators write the news that players read', async () => {
  await signIn()
  const news = {
    title: null,
    message: 'Hello',
    severity: 'info',
    targetApp: 'web',
    linkUrl: null,
    linkLabel: null,
    startsAt: null,
    endsAt: null,
    isActive: true,
  } as const
  // The same news is sent twice, first by a player and then by an administrator, so the refusal
  // can lie only in the role.
  await expect(announcementsApi.create(news)).rejects.toMatchObject({ status: 403 })

  await signIn('admin')
  await announcementsApi.create(news)
  // The new item is aimed at the web. It makes the third one there and must not turn up in the
  // desktop list, which stays at two.
  expect((await announcementsApi.list('web')).items).toHaveLength(3)
  expect((await announcementsApi.list('desktop')).items).toHaveLength(2)
  const { releases } = await releaseNotesApi.list()
  // `!!date` turns the date into a yes or no, so the newest release is checked to have none
  // without tying the test to a particular day.
  expect(releases?.slice(0, 2).map(({ version, date }) => [version, !!date])).toEqual([
    ['1.4.0', false],
    ['1.3.0', true],
  ])
})

test('an unknown path fails loudly, and a server that is gone breaks the connection', async () => {
  await expect(publicRequest('/api/nothing')).rejects.toMatchObject({ status: 404 })
  server.setReachable(false)
  // A missing `status` tells a broken connection from a refusal: no reply came, so there is no
  // code to report. The last request of this test has no `expect`, as a rejection would fail the
  // test by itself.
  await expect(publicRequest('/api/announcements')).rejects.not.toHaveProperty('status')
  server.setReachable(true)
  await publicRequest('/api/announcements')
})

/** Replies by state are read as the one that holds the course. */
function ready<Reply extends { state: string }>(reply: Reply) {
  // Throwing names the state in the failure message. The cast below it is needed because
  // TypeScript does not narrow a generic `Reply` by its `state`.
  if (reply.state !== 'ready') throw new Error(`The course is ${reply.state}`)
  return reply as Extract<Reply, { state: 'ready' }>
}

/**
 * Takes the first hit, so the name has to be distinctive enough. The `!` silences the type check
 * only; a search without hits fails where the caller reads the id.
 */
const findCourse = async (name: string) => (await directoryApi.search(name)).items[0]!

test('a player finds a course and gets its game package once it is built', async () => {
  await signIn()
  const clubs = { groupNines: true, fantasy: 'include' }
  const found = await directoryApi.search('', 20, clubs)
  expect(found.items).toHaveLength(20)
  // `total` counts the hits beyond the page too: 20 items come back, and more than 20 exist.
  expect(found.total).toBeGreaterThan(20)
  const named = async (name: string) => (await directoryApi.search(name, 5, clubs)).items[0]
  // Hides the helper `ready` inside this test; here the name stands for a course.
  const ready = await named('tesk links')
  const waiting = await named('moorland')
  const club = await named('two rivers')
  expect(club).toMatchObject({ name: 'Two Rivers Golf Club', holeCount: 27 })
  const waits: (number | null)[] = []
  // `delay` replaces the real pause by 10 milliseconds, while `onWait` still records what the
  // server asked for. `[1]` therefore means one wait, with a `retryAfter` of 1, before the package
  // was there.
  const built = await directoryApi.waitForRuntimePackage(ready!.id, null, {
    onWait: (_, retryAfter) => waits.push(retryAfter),
    delay: () => 10,
  })
  expect(waits).toEqual([1])
  // A plain `fetch` without the client's login, so the download address has to work on its own.
  const archive = await fetch(built.downloadUrl!)
  expect(new Uint8Array(await archive.arrayBuffer()).slice(0, 2)).toEqual(new Uint8Array([80, 75]))
  // Asking once does not wait: a course without a package answers at once that it is not ready.
  expect(await directoryApi.getRuntimePackage(waiting!.id)).toMatchObject({ ready: false })

  // Two nines are requested as one card, whose holes must run from 1 to 18. The second nine has to
  // count on from 10 and not start at 1 again.
  const [front, back] = club!.nines!
  const card = await directoryApi.getCourse(front!.id, back!.id)
  expect(card.holes.map(({ number }) => number)).toEqual(
    Array.from({ length: 18 }, (_, i) => i + 1),
  )
})

test('favourites belong to the player who chose them', async () => {
  await signIn('player2')
  const { id } = await findCourse('harbour')
  await directoryApi.setFavourite(id, true)
  const favourites = async () =>
    (await directoryApi.search('', 50, { favouritesOnly: true, groupNines: true })).items.map(
      ({ name }) => name,
    )
  expect(await favourites()).toEqual(['Harbour View'])
  await signIn()
  // The first player's favourite was there from the start and is unchanged by what the other
  // player chose, which would show up here if the list were shared.
  expect(await favourites()).toEqual(['Great Heath'])
})

test.each(['Tesk Links', 'Great Heath'])(
  'on %s a published shape stays, counts once, and an old base is refused',
  async name => {
    await signIn()
    const { id } = await findCourse(name)
    const captured = async () => ready(await directoryApi.getShapes(id, ''))
    const findGreen = async () => (await captured()).golf!.find(({ kind }) => kind === 'green')!
    const green = await findGreen()
    // An open ring of three points. The published shape comes back closed, so the check below
    // expects four, the last equal to the first.
    const points: Ring = [
      [-2.75, 56.34],
      [-2.751, 56.34],
      [-2.751, 56.341],
    ]
    // Naming the row makes this an edit of the existing green, so the shape must keep its id and
    // not appear as a second one.
    const row = { table: 'golf_shapes', id: green.id }
    const edit: RowEdit = { op: 'points', pointsId: 'p', points, lonLat: true, row }
    // Read from the editor rather than written down, because the two courses need not stand at the
    // same revision.
    const revision = Number(ready(await directoryApi.getEditor(id)).revision)
    const changeset = { baseRevision: String(revision), changes: [edit] }
    const reply = await directoryApi.submitChangeset(id, changeset, 'publish-1')
    // The third argument identifies the submission. Sending it again under `publish-1`, as a retry
    // after a lost reply would, has to return the first reply and publish nothing more.
    expect(await directoryApi.submitChangeset(id, changeset, 'publish-1')).toEqual(reply)
    expect(await findGreen()).toMatchObject({
      id: green.id,
      // The map's shapes are shown a few steps aside of the ground.
      rings: [{ points: [...points, points[0]!].map(at => at.map(one => expect.closeTo(one, 4))) }],
    })
    expect((await captured()).revision).toBe(reply.revision)
    // If the course was at revision 4, the list must begin with 5 and then 4. A second publication
    // by the retry would show 6 and 5.
    const [newest, before] = (await courseHistoryApi.versions(id)).items
    expect([newest?.version, before?.version]).toEqual([revision + 1, revision])
    // Under a new key the same changes count as a new submission. Their base is now one revision
    // behind, so they are refused.
    await expect(directoryApi.submitChangeset(id, changeset, 'publish-2')).rejects.toMatchObject({
      status: 409,
      code: 'changeset_conflict',
    })
  },
)

test('a draft saved elsewhere in the meantime is not overwritten', async () => {
  await signIn()
  const { id } = await findCourse('tesk links')
  const [a, b] = ['a', 'b'].map((unitId): DraftChange => ({ op: 'remove', unitId }))
  const first = await directoryApi.saveEditorDraft(id, { baseRevision: '1', batches: [[a!]] })
  // `since` names the saved draft this patch builds on, `keep: 1` retains its first batch, and
  // `append` adds another: `[[a]]` becomes `[[a], [b]]`.
  const patch = { baseRevision: '1', since: first.updatedAt, keep: 1, append: [[b!]] }
  await directoryApi.patchEditorDraft(id, patch)
  // The first patch has changed the draft, so the same `since` is out of date. The final check
  // finds `b` once, which shows that the refused patch left no trace.
  await expect(directoryApi.patchEditorDraft(id, patch)).rejects.toMatchObject({ status: 409 })
  const { draft } = await directoryApi.getEditorDraft(id)
  expect(draft?.batches).toEqual([[a], [b]])
})

test('a course that is being prepared is ready at the third look', async () => {
  await signIn()
  const { id } = await findCourse('harbour')
  const states = []
  // The looks are awaited one after another because each of them moves the preparation on.
  for (let look = 0; look < 3; look++) states.push((await directoryApi.getShapes(id, '')).state)
  expect(states).toEqual(['preparing', 'preparing', 'ready'])
  expect(await directoryApi.getEditor((await findCourse('moorland')).id)).toMatchObject({
    state: 'waiting',
    reason: 'terrain_not_built',
  })
})

test('rounds feed the statistics, and leave them when deleted', async () => {
  await signIn()
  const { items, total } = await roundsApi.list(20, 0, true)
  const { round, card } = await roundsApi.get(items[0]!.id)
  expect(card?.holes).toHaveLength(18)
  expect(round.shots.at(-1)).toMatchObject({ clubUsed: 'PT', distanceToPinAfter: 0 })
  const before = await statsApi.overview()
  await roundsApi.delete(round.id)
  // `total` is compared and not the number of items, which is limited to 20 a page.
  expect((await roundsApi.list(20, 0, true)).total).toBe(total - 1)
  expect((await statsApi.overview()).roundsPlayed).toBe(before.roundsPlayed! - 1)
  await signIn('player2')
  // Without rounds there is nothing to average, so the average is `null` and not 0.
  expect(await statsApi.overview()).toMatchObject({ roundsPlayed: 0, scoringAverage: null })
})

test('a player enters the event that an administrator publishes', async () => {
  await signIn('admin')
  const { id } = await findCourse('great heath')
  const seasonId = (await tournamentsApi.adminSeasons()).seasons[0]!.id
  // The opening lies in the past and the closing far ahead, so the event is open whenever the test
  // runs and publishing is the one thing that it still lacks.
  await tournamentsApi.adminCreateEvent({
    seasonId,
    branch: 'tour',
    tier: 'major',
    name: 'Masters',
    roundCount: 1,
    directoryCourseId: id,
    opensAt: '2026-01-01T00:00:00.000Z',
    closesAt: '2099-01-01T00:00:00.000Z',
    rounds: [],
  })
  const draft = (await tournamentsApi.adminEvents(seasonId)).events.find(
    ({ name }) => name === 'Masters',
  )!
  const isOpen = async () =>
    (await tournamentsApi.current()).events.some(({ name }) => name === 'Masters')
  expect(await isOpen()).toBe(false)
  await tournamentsApi.adminPublishEvent(draft.id)
  expect(await isOpen()).toBe(true)

  await signIn()
  await tournamentsApi.enter(
    (await tournamentsApi.getEvent(draft.id)).divisions[0]!.eventDivisionId,
  )
  // The event is read again after entering, since the player's entry, whose id starts the round,
  // is found in the new reply.
  const [division] = (await tournamentsApi.getEvent(draft.id)).divisions
  const started = await tournamentsApi.startRound(division!.entry!.entryId)
  expect(started.directoryCourseId).toBe(id)
  const { entries } = await tournamentsApi.leaderboard(division!.eventDivisionId)
  expect(entries.map(({ displayName }) => displayName)).toEqual(['Pia Player'])
})

test('this week has full boards, with ties, and the season has standings', async () => {
  await signIn()
  const { events, upcoming } = await tournamentsApi.current({ upcoming: true })
  // Sorted, so the test does not depend on the order in which the events arrive.
  expect(events.map(({ branch }) => branch).sort()).toEqual(['autoPutt', 'par3', 'tour'])
  expect(upcoming!.length).toBeGreaterThan(0)
  const tour = events.find(({ branch }) => branch === 'tour')!
  const board = await tournamentsApi.leaderboard(tour.divisions[0]!.eventDivisionId, { limit: 50 })
  expect(board.total).toBeGreaterThanOrEqual(30)
  expect(board.entries.some(({ tied }) => tied)).toBe(true)
  expect(board.viewerEntry?.roundsCompleted).toBe(1)
  const { divisions } = await tournamentsApi.standings(tour.seasonId, 'tour')
  expect(divisions[0]!.entries[0]).toMatchObject({ rank: 1 })

  const { challenges, recent } = await challengesApi.current({ recent: 5 })
  // The set counts different types, so several challenges of one type would not make up the three.
  expect(new Set(challenges.map(({ type }) => type)).size).toBe(3)
  expect(recent![0]!.players).toBeGreaterThan(25)
})

test('every endpoint of the client has an answer', async () => {
  // Finds the modules by pattern, so a new one in this folder is covered without being listed.
  // Tests are excluded, as loading them would run this file's own code again.
  const modules = import.meta.glob<Record<string, unknown>>(['./*.ts', '!./*.test.ts'])
  await signIn('admin')
  const session = getSession()!
  const unknown: string[] = []
  for (const load of Object.values(modules)) {
    for (const [group, api] of Object.entries(await load())) {
      // Passes over helpers such as `signedIn` and factories such as `directoryApiOf`, whose
      // members or results are not endpoints to be called like this.
      if (!group.endsWith('Api')) continue
      for (const [name, call] of Object.entries(api as Record<string, (id: string) => unknown>)) {
        // Some of them end the session.
        saveSession(session)
        // Calling inside `then` turns an immediate throw into a rejection as well. Most failures
        // are fine here, since the arguments are made up; what counts is the code for a path that
        // the server does not know.
        const error = await Promise.resolve()
          .then(() => call('no-such-id'))
          .catch((error: { code?: string }) => error)
        if ((error as { code?: string } | undefined)?.code === 'unknown_endpoint')
          unknown.push(`${group}.${name}`)
      }
    }
  }
  // Comparing with an empty list, and not a count, makes a failure name the endpoints that lack an
  // answer.
  expect(unknown).toEqual([])
})
