/**
 * What the apps, the server and its jobs wrote down in a week. Lines come from stories: somebody
 * starts the launcher, plays with a launch monitor, loses the connection; so a search for one id
 * reads like what happened.
 */
import type { LogIdKey, LogLine } from '../../../../server/types/telemetry'
import { type Dice, diceOf } from '../../../course-rows/map-drawing'
import type { Course } from '../course/course'
import type { StoredRound } from '../players/season'
import { type PlayedMatch, playedMatches } from './matches'

export type StoredLine = LogLine & Partial<Record<LogIdKey, string>>

type Told = [seconds: number, level: string, category: string, message: string]

const lineCount = 2500
const weekMs = 7 * 86_400_000

const devices = ['GarminR10', 'Nova', 'SkyTrak', 'Mevo']
const clubs = ['DR', 'W3', 'I5', 'I7', 'I9', 'PW', 'WD54']

export function weekOfLogs(courses: Course[], rounds: StoredRound[]): StoredLine[] {
  const dice = diceOf(111)
  const now = Date.now()
  const lines: StoredLine[] = []
  const tell = (about: Partial<StoredLine>, startMs: number, told: Told[]) => {
    for (const [seconds, level, category, message] of told) {
      const time = new Date(startMs + Math.round(seconds * 1000)).toISOString()
      lines.push({ app: 'game', ...about, time, level, category, message })
    }
  }
  const machines = Array.from({ length: 14 }, (_, index) => ({
    installId: dice.uuid(),
    device: devices[index % devices.length]!,
    // The last two belong to the makers.
    channel: index === 12 ? 'dev' : index === 13 ? 'local' : 'prod',
  }))

  const play = (place: number, startMs: number, about: Partial<StoredLine>, holes: number) => {
    const { installId, channel, device } = machines[place % machines.length]!
    const sessionId = dice.uuid()
    const ids = { installId, channel, sessionId, ...about }
    tell({ ...ids, app: 'launcher' }, startMs - 95_000, launch(dice))
    tell(ids, startMs, [
      ...round(dice, holes, device, about.matchId !== undefined),
      // A build from somebody's desk may well fall over.
      ...(channel === 'local' || dice.chance(0.1) ? [crash] : []),
    ])
    if (place % 3 === 0) {
      tell({ ...ids, app: 'shk', shkDevice: device }, startMs - 20_000, monitor(dice, device))
    }
  }

  const recent = (startedAt: string) => now - Date.parse(startedAt) < weekMs
  const matches = playedMatches(courses).filter(({ startedAt }) => recent(startedAt))
  for (const [index, match] of matches.entries()) {
    for (const [place, roundId] of reportingRounds(match)) {
      const about = { matchId: match.matchId, courseId: match.courseId, roundId }
      const holes = match.players[place]!.holesPlayed
      play(index * 3 + place, Date.parse(match.startedAt) + place * 4000, about, holes)
    }
  }
  for (const { id, courseId, startedAt, holes } of rounds.filter(one => recent(one.startedAt))) {
    play(0, Date.parse(startedAt), { roundId: id, courseId }, holes.length)
  }
  for (const place of [12, 13, 12]) {
    const startMs = now - dice.between(0.05, 0.95) * weekMs
    play(place, startMs, { courseId: dice.pick(courses).id }, 2)
  }
  for (const job of jobs) {
    for (let ago = job.everyHours * 0.4; ago < 168; ago += job.everyHours) {
      const about = { app: 'jobs', job: job.name }
      tell(about, now - ago * 3_600_000, job.tell(dice))
    }
  }
  for (let visit = 0; visit < 70; visit++) {
    const message = `Opened ${dice.pick(['/', '/download', '/courses', '/app/play', '/news'])}`
    const about = { app: 'web', sessionId: dice.uuid() }
    const told: Told[] = [[0, 'Log', 'Pages', message]]
    if (dice.chance(0.1)) {
      told.push([
        2,
        'Error',
        'Pages',
        'TypeError: Failed to fetch\n    at loadNews (main.js:1:48211)',
      ])
    }
    tell(about, now - dice.between(0, weekMs), told)
  }
  const past = lines.filter(({ time }) => Date.parse(time) <= now)
  // The server always has something to say; it fills the week.
  while (past.length < lineCount) past.push(request(dice, now - dice.between(0, weekMs)))
  return past.sort((a, b) => a.time.localeCompare(b.time))
}

/** Each machine that reported, with the first round played on it. */
const reportingRounds = ({ players }: PlayedMatch) =>
  [...players.entries()]
    .filter(([place, { isHost }]) => place === 0 || !isHost)
    .map(([place, { roundId }]): [number, string] => [place, roundId])

const launch = (dice: Dice): Told[] => [
  [0, 'Log', 'Start', 'The launcher started'],
  [0.4, 'Log', 'Window', `Window shown after ${Math.round(dice.between(380, 1600))} ms`],
  [2, 'Log', 'Update', 'The game is up to date (1.4.0)'],
  ...(dice.chance(0.2)
    ? ([[13, 'Warning', 'Network', 'No answer within 10 s, trying once more']] as Told[])
    : []),
  [70, 'Display', 'Game', 'Starting the game'],
]

const monitor = (dice: Dice, device: string): Told[] => [
  [0, 'Log', 'Devices', `Looking for ${device}`],
  [3.2, 'Display', 'Devices', `${device} connected, battery ${Math.round(dice.between(20, 100))}%`],
  [900, 'Verbose', 'Devices', 'Heartbeat is 1,840 ms late'],
  [2400, 'Warning', 'Devices', `${device} fell silent; connecting again`],
  [2406, 'Display', 'Devices', `${device} connected`],
]

const crash: Told = [
  5400,
  'Fatal',
  'Render',
  'Out of video memory\nat TextureStreamer::Grow\nat TreeField::Show\nat World::Tick',
]

function round(dice: Dice, holes: number, device: string, isOnline: boolean): Told[] {
  const told: Told[] = [
    [0, 'Display', 'Init', 'Version 1.4.0, renderer SM6, 16 GB'],
    [11, 'Log', 'Course', 'Building the course'],
    [34.5, 'Log', 'Course', `Built in ${dice.between(14, 40).toFixed(1)} s, peak 6,212 MB`],
    [35, 'Display', 'LaunchMonitor', `Ready for shots from ${device}`],
  ]
  if (isOnline) told.push([36, 'Log', 'Online', 'Joined the match, 38 ms to the host'])
  let second = 50
  for (let hole = 1; hole <= holes; hole++) {
    told.push([second, 'Log', 'Round', `Hole ${hole}`])
    second += dice.between(40, 90)
    const carry = Math.round(dice.between(60, 240))
    told.push([second, 'Verbose', 'Shot', `${dice.pick(clubs)} carried ${carry} yd`])
    if (dice.chance(0.12)) {
      told.push([
        second + 1,
        'Warning',
        'Render',
        `Hitch of ${Math.round(dice.between(90, 700))} ms`,
      ])
    }
    if (isOnline && dice.chance(0.05)) {
      told.push([second + 2, 'Error', 'Online', 'Lost the connection to the host (timeout)'])
      told.push([second + 9, 'Display', 'Online', 'Back in the match'])
    }
    second += dice.between(60, 160)
  }
  return [...told, [second, 'Log', 'Round', `Round over after ${holes} holes`]]
}

type Job = { name: string; everyHours: number; tell(dice: Dice): Told[] }

const jobs: Job[] = [
  {
    name: 'osm-changes',
    everyHours: 2,
    tell: dice => [
      [0, 'Log', 'Map', 'Reading the latest map changes'],
      [dice.between(4, 50), 'Log', 'Map', `${Math.round(dice.between(0, 9))} courses changed`],
    ],
  },
  {
    name: 'terrain-queue',
    everyHours: 3,
    tell: dice =>
      dice.chance(0.15)
        ? [
            [
              0,
              'Error',
              'Terrain',
              'GET https://elevation.example/tiles/very-long-dataset-name-without-any-place-to-break-2024-dtm-050cm-epsg25832-part-0041.tif answered 503',
            ],
          ]
        : [[0, 'Log', 'Terrain', `Built ${Math.round(dice.between(1, 5))} courses`]],
  },
  {
    name: 'nightly-handicaps',
    everyHours: 24,
    tell: () => [
      [0, 'Log', 'Handicap', 'Working out 1,204 handicaps'],
      [38, 'Warning', 'Handicap', '3 rounds have no rated tee'],
      [41, 'Log', 'Handicap', 'Done'],
    ],
  },
  {
    name: 'weekly-tournaments',
    everyHours: 84,
    tell: () => [[0, 'Log', 'Tournaments', 'Opened the events of the week']],
  },
]

const paths = [
  'GET /api/directory/search',
  'GET /api/stats/me/rounds',
  'POST /api/telemetry/batch',
  'GET /api/announcements',
  'POST /api/auth/refresh',
  'GET /api/tournaments',
]

function request(dice: Dice, timeMs: number): StoredLine {
  const ms = Math.round(dice.between(3, 90) * (dice.chance(0.05) ? 40 : 1))
  const fate = dice.between(0, 1)
  const [level, status] =
    fate < 0.02 ? ['Error', 500] : fate < 0.07 ? ['Warning', 429] : ['Log', 200]
  return {
    time: new Date(Math.round(timeMs)).toISOString(),
    app: 'backend',
    level: ms > 1000 && level === 'Log' ? 'Warning' : (level as string),
    category: 'Requests',
    message: `${dice.pick(paths)} ${status} in ${ms.toLocaleString('en-US')} ms`,
  }
}
