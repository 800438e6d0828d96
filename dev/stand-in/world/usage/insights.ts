/**
 * How the apps are used, for any window of days. All counts grow from one series of days, so that
 * the panels agree with each other.
 */

import { once } from '../../../../course/once'
import type { TelemetryInsights } from '../../../../server/types/telemetry'
import { diceOf } from '../../../course-rows/map-drawing'
import { dateOnly, daysAgo } from '../calendar'
import type { Course } from '../course/course'
import { playedMatches } from './matches'
import { courseBuilds, performance } from './performance'

type Day = TelemetryInsights['daily'][number] & {
  ago: number
  visitors: number
  downloads: number
  launchers: number
}

/** A year from the first testers to today, fuller at weekends. */
const year = once((): Day[] => {
  const dice = diceOf(365)
  return Array.from({ length: 365 }, (_, index) => {
    const ago = 364 - index
    const day = dateOnly(daysAgo(ago))
    const isWeekend = [0, 6].includes(new Date(day).getUTCDay())
    const growth = 4 + 210 * (index / 364) ** 2.2
    const installs = Math.round(growth * (isWeekend ? 1.45 : 1) * dice.between(0.8, 1.2))
    const visitors = Math.round(installs * dice.between(1.4, 2.6))
    return {
      ago,
      day,
      installs,
      signedIn: Math.round(installs * 0.71),
      sessions: Math.round(installs * dice.between(1.2, 1.9)),
      visitors,
      downloads: Math.round(visitors * 0.08),
      launchers: Math.round(visitors * 0.05),
    }
  })
})

/** Days of maintenance, on which nobody could play. */
const isMissing = ({ ago }: Day) => ago === 4 || ago === 17 || ago === 18

export function insights(days: number, hasDev: boolean, courses: Course[]): TelemetryInsights {
  const window = year().filter(day => day.ago < days && !isMissing(day))
  const sum = (key: 'installs' | 'sessions' | 'visitors' | 'downloads' | 'launchers') =>
    window.reduce((total, day) => total + day[key], 0)
  const today = window.at(-1)?.installs ?? 0
  const sessions = sum('sessions')
  const weekly = Math.round(today * 2.9)
  // Most who play in a month play in several of its weeks.
  const active = Math.round(weekly * (days / 7) ** 0.42)
  const of = (whole: number, share: number) => Math.round(whole * share)
  const shares = (rows: [value: string, share: number][]) =>
    rows.map(([value, share]) => ({ value, installs: Math.max(1, of(active, share)) }))
  const rounds = of(sessions, 0.82)

  return {
    days,
    summary: {
      dau: today,
      wau: weekly,
      activeInstalls: active,
      newInstalls: sum('launchers'),
      signedInInstalls: of(active, 0.68),
      gameSessions: sessions,
      medianSessionMinutes: 47.5,
      crashedSessions: of(sessions, 0.0135),
      launcherInstalls: of(active, 0.97),
      webVisitors: sum('visitors'),
    },
    daily: window.map(({ day, installs, signedIn, sessions }) => ({
      day,
      installs,
      signedIn,
      sessions,
    })),
    rounds: {
      playerRounds: rounds,
      matches: of(rounds, 0.74),
      completed: of(rounds, 0.57),
      abandoned: of(rounds, 0.31),
      solo: of(rounds, 0.61),
      hotSeat: of(rounds, 0.21),
      online: of(rounds, 0.24),
      avgHolesPlayed: 11.7,
    },
    topCourses: topCourses(courses, rounds, active),
    matches: playedMatches(courses)
      .filter(({ startedAt }) => Date.now() - Date.parse(startedAt) < days * 86_400_000)
      .map(({ courseId: _, ...match }) => match),
    launchMonitors: monitors.map(([device, share, viaShk]) => ({
      device,
      installs: of(active, share),
      sessions: of(sessions, share),
      shots: of(sessions, share * 74),
      viaShk: of(sessions, share * viaShk),
    })),
    hardware: {
      gpus: shares(gpus),
      ramBuckets: shares([
        ['16 GB', 0.44],
        ['32 GB', 0.41],
        ['64 GB or more', 0.09],
        ['8 GB', 0.06],
      ]),
      shaderModels: shares([
        ['SM6', 0.86],
        ['SM5', 0.08],
        ['Metal', 0.06],
      ]),
      upscalers: shares([
        ['DLSS', 0.52],
        ['TSR', 0.29],
        ['FSR', 0.14],
        ['off', 0.05],
      ]),
      operatingSystems: shares([
        ['Windows 11', 0.78],
        ['Windows 10', 0.13],
        ['macOS', 0.06],
        ['Linux', 0.03],
      ]),
    },
    versions: versions
      .filter(([, version]) => hasDev || !version.includes('dev'))
      .map(([app, appVersion, share, crashes]) => ({
        app,
        appVersion,
        installs: of(active, share),
        sessions: of(sessions, share),
        crashes: of(sessions, share * crashes),
        unclean: of(sessions, share * crashes * 1.7),
      })),
    launcherStartup: startups.map(([os, displayServer, share, shown, used, medianMsToShow]) => ({
      os,
      displayServer,
      sessions: of(sessions, share),
      shown: of(sessions, share * shown),
      used: of(sessions, share * used),
      medianMsToShow,
    })),
    launcherActions: actions.map(([name, share, failed, medianMs]) => ({
      name,
      count: of(sessions, share),
      failed: of(sessions, share * failed),
      medianMs,
    })),
    pages: pages.map(([app, route, share]) => ({ app, route, views: of(sessions, share) })),
    acquisition: {
      daily: window.map(({ day, visitors, downloads, launchers }) => ({
        day,
        newVisitors: visitors,
        downloads,
        newLaunchers: launchers,
      })),
      bySource: sources.map(([source, medium, campaign, content, share, mobile]) => {
        const visitors = of(sum('visitors'), share)
        return {
          source,
          medium,
          campaign,
          content,
          visitors,
          mobile: of(visitors, mobile),
          engaged: of(visitors, 0.58 - mobile * 0.3),
          downloaded: of(visitors, 0.14 * (1 - mobile)),
          signedIn: of(visitors, 0.13 * (1 - mobile)),
          playing: of(visitors, 0.08 * (1 - mobile)),
        }
      }),
    },
    settings: settings.flatMap(([key, rows]) => shares(rows).map(row => ({ key, ...row }))),
    performance: performance(courses, active, hasDev),
    courseMemory: courseBuilds(courses, active),
  }
}

function topCourses(courses: Course[], rounds: number, installs: number) {
  const played = courses.filter(({ stage, isPractice }) => stage === 'ready' && !isPractice)
  const shares = played.map((course, index) => ({ course, share: 0.32 * 0.66 ** index }))
  return [
    ...shares.map(({ course, share }) => ({
      key: course.id,
      name: course.name,
      source: course.projectId ? 'user' : 'directory',
      share,
    })),
    // A course that has left the directory since, and one that came with the game.
    { key: '6d1f0a34-2b77-4c11-9d5e-07be0f5a11c2', name: null, source: null, share: 0.021 },
    { key: 'built-in:tutorial', name: 'First Steps', source: 'built-in', share: 0.017 },
  ]
    .map(({ share, ...course }) => ({
      ...course,
      playerRounds: Math.round(rounds * share),
      installs: Math.round(installs * share * 1.3),
      completed: Math.round(rounds * share * 0.56),
    }))
    .filter(({ playerRounds }) => playerRounds > 0)
    .sort((a, b) => b.playerRounds - a.playerRounds)
}

const monitors: [device: string, share: number, viaShk: number][] = [
  ['GarminR10', 0.37, 0.81],
  ['Nova', 0.16, 0],
  ['SkyTrak', 0.14, 0.22],
  ['Mevo', 0.08, 0.95],
  ['Keyboard', 0.05, 0],
]

const gpus: [string, number][] = [
  ['NVIDIA GeForce RTX 4070', 0.19],
  ['NVIDIA GeForce RTX 3060', 0.17],
  ['NVIDIA GeForce RTX 4060 Laptop GPU', 0.13],
  ['AMD Radeon RX 7800 XT', 0.09],
  ['NVIDIA GeForce RTX 5080', 0.07],
  ['Apple M3 Pro', 0.05],
  ['NVIDIA GeForce GTX 1660 SUPER', 0.05],
  ['AMD Radeon RX 6600', 0.04],
  ['Intel Arc A770', 0.02],
  ['Intel Iris Xe Graphics', 0.01],
]

const versions: [app: string, version: string, share: number, crashes: number][] = [
  ['game', '1.4.0', 0.71, 0.011],
  ['game', '1.3.0', 0.21, 0.019],
  ['game', '1.2.2', 0.05, 0.034],
  ['game', '1.5.0-dev', 0.01, 0.21],
  ['launcher', '0.1.0', 0.83, 0.002],
  ['launcher', '0.0.9', 0.14, 0.006],
  ['shk', '2.3.1', 0.29, 0],
]

const startups: [
  os: string,
  displayServer: string | null,
  share: number,
  shown: number,
  used: number,
  medianMs: number | null,
][] = [
  ['Windows', null, 0.88, 0.998, 0.97, 640],
  ['macOS', '', 0.06, 1, 0.98, 710],
  ['Linux', 'Wayland', 0.02, 0.94, 0.81, 1280],
  ['Linux', 'X11', 0.01, 0.97, 0.95, 905],
  ['Linux', 'none', 0.002, 0, 0, null],
]

const actions: [name: string, share: number, failed: number, medianMs: number | null][] = [
  ['launcher.startGame', 0.93, 0.007, 2300],
  ['launcher.updateGame', 0.11, 0.041, 214_000],
  ['launcher.buildCourse', 0.08, 0.093, 31_400],
  ['launcher.publishCourse', 0.03, 0.026, 1900],
  ['launcher.uploadAsset', 0.02, 0.118, 5200],
  ['launcher.openStatistics', 0.19, 0, null],
  ['signIn', 0.06, 0.14, 480],
]

const pages: [app: string, route: string, share: number][] = [
  ['desktop', '/app/play', 1.31],
  ['desktop', '/app/play/courses/:id', 0.62],
  ['desktop', '/app/stats', 0.41],
  ['web', '/', 0.39],
  ['web', '/download', 0.17],
  ['desktop', '/app/play/courses/:id/guide/golf', 0.14],
  ['desktop', '/app/tournaments', 0.12],
  ['web', '/app/play/rounds/:id', 0.07],
]

const sources: [
  source: string,
  medium: string | null,
  campaign: string | null,
  content: string | null,
  share: number,
  mobile: number,
][] = [
  ['direct', null, null, null, 0.34, 0.41],
  ['search', 'organic', '', '', 0.22, 0.38],
  ['video', 'creator', 'great-heath-tour', 'description', 0.16, 0.63],
  ['forum', 'referral', null, null, 0.12, 0.19],
  ['newsletter', 'email', 'autumn-open', 'top-button', 0.08, 0.55],
  ['newsletter', 'email', 'autumn-open', 'picture', 0.03, 0.71],
  ['social', 'paid', 'first-range-session', null, 0.05, 0.97],
]

const settings: [key: string, rows: [value: string, share: number][]][] = [
  [
    'graphics.overall',
    [
      ['High', 0.41],
      ['Epic', 0.29],
      ['Medium', 0.17],
      ['Cinematic', 0.05],
      ['Low', 0.04],
      ['Custom', 0.04],
    ],
  ],
  [
    'graphics.resolution',
    [
      ['2560x1440', 0.39],
      ['1920x1080', 0.31],
      ['3840x2160', 0.24],
      ['1920x1200', 0.04],
    ],
  ],
  [
    'game.gimmeRadius',
    [
      ['off', 0.37],
      ['autoPutt', 0.34],
      ['6 ft', 0.21],
    ],
  ],
  [
    'audio.birds',
    [
      ['on', 0.98],
      ['off', 0.02],
    ],
  ],
]
