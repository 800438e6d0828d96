import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { seen } from '../played-course.fixture'
import { startPlay } from '../random-play.fixture'
import { stubBrowser } from './killable-pages.fixture'

/**
 * A player edits, undoes, submits, reloads and is cut off at random moments. Whatever they did last
 * is what they see, and what the course says in the end.
 */

beforeEach(() => {
  vi.useFakeTimers()
  stubBrowser()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

async function play(seed: number) {
  const game = startPlay(seed, { log })
  const { random, pick } = game
  const isOpen = () => game.page().isOpen()
  let wanted = seen(game.course())
  const look = () => (wanted = seen(game.page().shown()))
  const check = (when: string) => {
    if (!isOpen()) return
    const shown = seen(game.page().shown())
    wanted = { ...wanted, trees: game.treesMeant() }
    // Until a submit is known to have gone in, or the course was read after that, what it has added may be on
    // the course and in the draft.
    const { pendingSubmit, state } = game.page().store
    const isUnsure = pendingSubmit() !== null || state().unreadSubmits.length > 0
    const added = Object.keys(wanted).filter(name => /^tees? |^trees/.test(name))
    const sure = Object.fromEntries(added.map(name => [name, wanted[name]!]))
    expect(
      { ...shown, ...(isUnsure && when !== 'the end' && sure) },
      `${when} of play ${seed}`,
    ).toEqual(wanted)
  }
  const steps = 10 + Math.floor(random() * 40)
  for (let step = 0; step < steps; step++) {
    const chance = random()
    check(`step ${step}`)
    if (!isOpen()) await pass(1000)
    else if (chance < 0.5) {
      game.edit()
      look()
      log?.(`edit ${JSON.stringify(wanted)}`)
    } else if (chance < 0.62) {
      log?.('submit')
      const outcome = game
        .page()
        .draft()
        .submit('')
        .then(
          () => 'submitted',
          error => error.message,
        )
      await pass(random() * pick([100, 20_000]))
      if (random() < 0.8) {
        await pass(200_000)
        log?.(await outcome)
      }
    } else if (chance < 0.66) {
      if (game.page().draft().slot('terrain').length === 0) continue
      log?.('place')
      game.placeFootprint().catch(() => {})
      await pass(random() * 10_000)
    } else if (chance < 0.72) {
      // Each step of the disk takes a millisecond.
      await pass(50)
      const isKilled = random() < 0.5
      log?.(isKilled ? 'kill' : 'reload')
      game.reload({ isKilled })
    } else if (chance < 0.74) {
      // What was sent before may be on the course by now, and stays there.
      const { pendingSubmit, state } = game.page().store
      if (pendingSubmit() || state().unreadSubmits.length > 0 || state().isSubmitting) continue
      log?.('discard')
      void game.discard()
      look()
    } else {
      if (random() < 0.3) void game.page().lookAtCourse()
      await pass(random() * pick([10, 1000, 10_000]))
    }
  }
  log?.('heal')
  game.heal()
  await pass(300_000)
  check('the end')
  const submit = () =>
    game
      .page()
      .draft()
      .submit('')
      .catch(error => error.message)
  const outcomes = []
  for (let time = 0; time < 3 && game.page().draft().count > 0; time++) {
    const outcome = submit()
    await pass(200_000)
    outcomes.push(await outcome)
  }
  expect(seen(game.course()), `play ${seed}: ${JSON.stringify(outcomes)}`).toEqual(wanted)
  game.end()
}

const plays = Number(process.env.TESK_PLAYS ?? 60)
const first = Number(process.env.TESK_FIRST_PLAY ?? 1)
const log = process.env.TESK_PLAY_LOG ? console.log : undefined

async function playAll(count: number, one: (seed: number) => Promise<void>) {
  for (let seed = first; seed < first + count; seed++) {
    await one(seed)
    // What the disk has begun, it ends.
    await pass(100)
    const ended = Date.now()
    // This also turns the clock back.
    vi.clearAllTimers()
    // They would keep all that they were given.
    vi.clearAllMocks()
    // By then, nobody knows of its submits any more.
    vi.setSystemTime(ended + 31 * 24 * 3_600_000)
  }
}

test(`nothing is lost in ${plays} random plays`, () => playAll(plays, play), 3_600_000)

/** What each adds has a name or a place of its own. */
const shared = ['trees', 'newHole', 'yards', 'newTee', 'pin', 'setting'] as const

/** Of one thing changed in two windows at once the later save holds, so that each has its own. */
const ownThings = [
  ['grass', 'par', ...shared],
  ['ground', 'green', 'water', ...shared],
] as const

/**
 * The line is slow here, but loses nothing. Where a window never hears what became of a request, and the
 * other submits the draft meanwhile, only the server could tell it.
 */
async function playTwoWindows(seed: number, areMachines = false) {
  const game = startPlay(seed, { windows: 2, isLossy: false, areMachines, log })
  const { random, pick } = game
  let wanted = seen(game.course())
  async function submit() {
    log?.(`window ${game.window()}: submit`)
    const { resolve, ...draft } = game.page().draft()
    // What went in from the other window a moment ago may look like somebody else's.
    for (const { line, current } of draft.conflicts) resolve(line, { keep: 'mine', from: current })
    const outcome = draft.submit('').catch(error => error.message)
    await pass(60_000)
    log?.(await outcome)
  }
  async function turnTo(window: number) {
    if (window === game.window()) return
    // Nobody gets from one to the other any faster.
    await pass(1500)
    game.turnTo(window)
    await pass(1500)
  }
  for (let step = 0; step < 40; step++) {
    if (random() < 0.2) await turnTo(1 - game.window())
    const chance = random()
    if (!game.page().isOpen()) await pass(1000)
    else if (chance < 0.5) {
      const before = seen(game.page().shown())
      const name = game.edit(ownThings[game.window()]!)
      const after = Object.entries(seen(game.page().shown()))
      const changed = Object.fromEntries(after.filter(([one, value]) => before[one] !== value))
      wanted = { ...wanted, ...changed }
      log?.(`window ${game.window()}: ${name} ${JSON.stringify(changed)}`)
    } else if (chance < 0.58) await submit()
    else if (chance < 0.66) {
      await pass(50)
      log?.(`window ${game.window()}: reload`)
      game.reload({ isKilled: random() < 0.5 })
    } else {
      if (random() < 0.3) void game.page().lookAtCourse()
      await pass(random() * pick([10, 1000, 10_000]))
    }
  }
  game.heal()
  for (const window of [0, 1]) {
    await turnTo(window)
    await pass(60_000)
    for (let time = 0; time < 2 && game.page().draft().count > 0; time++) await submit()
  }
  expect(seen(game.course()), `play ${seed}`).toEqual({ ...wanted, trees: game.treesMeant() })
  game.end()
}

test(`nothing is lost between two windows in ${plays} random plays`, async () => {
  await playAll(plays, seed => playTwoWindows(seed))
}, 3_600_000)

test(`nothing is lost between two machines in ${plays} random plays`, async () => {
  await playAll(plays, seed => playTwoWindows(seed, true))
}, 3_600_000)
