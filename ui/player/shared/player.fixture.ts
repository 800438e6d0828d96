import { vi } from 'vitest'
import type { BagEntry } from '../../../server/types/profile'
import type { Round, RoundShot } from '../../../server/types/rounds'

export const roundShot = (given: Partial<RoundShot> = {}): RoundShot => ({
  id: `h${given.holeNumber ?? 1}s${given.shotNumber ?? 1}`,
  holeNumber: 1,
  shotNumber: 1,
  isMulligan: false,
  isAuto: false,
  isPutt: false,
  isMock: false,
  ignored: false,
  penaltyType: null,
  clubUsed: 'DR',
  swingLength: null,
  startSurface: null,
  endSurface: null,
  distanceToPin: null,
  distanceToPinAfter: null,
  carryYards: null,
  totalYards: null,
  rawCarryYards: null,
  rawOfflineYards: null,
  offlineYards: null,
  ballSpeed: null,
  vla: null,
  hla: null,
  totalSpin: null,
  startX: null,
  startY: null,
  endX: null,
  endY: null,
  ...given,
})

/** The shots of one hole, numbered in their order. */
export const holeShots = (...shots: Partial<RoundShot>[]): RoundShot[] =>
  shots.map((shot, index) => roundShot({ shotNumber: index + 1, ...shot }))

export const playedRound = (given: Partial<Round> = {}): Round => ({
  id: 'r1',
  courseKind: 'directory',
  courseId: 'c1',
  courseVersionId: null,
  courseName: 'Great Heath',
  teeId: 'White',
  startedAt: '2026-05-04T10:00:00Z',
  completedAt: '2026-05-04T14:00:00Z',
  isPractice: false,
  isPracticeFacility: false,
  abandoned: false,
  holes: [{ id: 'h1', holeNumber: 1, pinX: 0, pinY: 0 }],
  shots: holeShots({}, { isPutt: true, distanceToPinAfter: 0 }),
  ...given,
})

export const bagEntry = (club: string, given: Partial<BagEntry> = {}): BagEntry => ({
  id: `${club}-entry`,
  club,
  yardageSource: 'stats',
  yardage: null,
  boostSource: 'global',
  boostPercent: 0,
  realCarryYards: null,
  label: null,
  role: 'bag',
  includesUntagged: true,
  deletedAt: null,
  ...given,
})

type Answer = unknown | ((body: unknown, address: URL) => unknown)

/** Answers requests by method and path; what the table lacks is refused. Gives what was asked. */
export function answerServer(answers: Record<string, Answer>) {
  const asked: { call: string; body: unknown; search: string }[] = []
  vi.stubGlobal('fetch', async (input: string, options: RequestInit = {}) => {
    const address = new URL(input, 'http://server.test')
    const call = `${options.method ?? 'GET'} ${address.pathname}`
    const body = typeof options.body === 'string' ? JSON.parse(options.body) : undefined
    asked.push({ call, body, search: address.search })
    const answer = answers[call]
    const value = typeof answer === 'function' ? await answer(body, address) : answer
    return value === undefined
      ? Response.json({ error: { message: `Nothing at ${call}` } }, { status: 404 })
      : Response.json(value)
  })
  return {
    answers,
    asked: (call: string) => asked.filter(one => one.call === call),
  }
}
