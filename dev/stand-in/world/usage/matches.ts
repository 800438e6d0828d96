/** Rounds that several people played together, as the insights list them and the logs tell them. */
import type { InsightMatch } from '../../../../server/types/telemetry'
import { diceOf } from '../../../course-rows/map-drawing'
import { type Course, greatHeathName } from '../course/course'
import { people } from '../players/people'

export type PlayedMatch = InsightMatch & { courseId: string }

type Player = InsightMatch['players'][number]

const endings = ['completed', 'completed', 'completed', 'abandoned', 'disconnected']

/** Newest first; the first is still going on. */
export function playedMatches(courses: Course[]): PlayedMatch[] {
  const dice = diceOf(8)
  const open = courses.filter(({ stage, isPractice }) => stage === 'ready' && !isPractice)
  const heath = courses.find(({ name }) => name === greatHeathName)!
  return Array.from({ length: 24 }, (_, index) => {
    const isLive = index === 0
    const machines = index % 4 === 3 ? 1 : 2 + (index % 3)
    // Some share a machine.
    const playerCount = Math.min(8, machines + (index % 5 === 4 || machines === 1 ? 2 : 0))
    const course = index % 3 === 0 ? heath : dice.pick(open)
    const holes = course.holes.length
    const free = [...people]
    const players = Array.from({ length: playerCount }, (_, place): Player => {
      const endState = isLive ? null : dice.pick(endings)
      const isWhole = endState === 'completed'
      const isGuest = place === 1 && machines < playerCount
      return {
        roundId: dice.uuid(),
        displayName: isGuest ? null : free.splice(dice.between(0, free.length), 1)[0]!.displayName,
        profileId: isGuest && index % 2 === 0 ? dice.uuid() : null,
        isHost: place <= playerCount - machines,
        holesPlayed: isWhole ? holes : Math.floor(dice.between(0, holes)),
        endState,
      }
    })
    // Now and then a machine goes silent.
    if (index % 6 === 1 && machines > 1) players.pop()
    return {
      matchId: dice.uuid(),
      courseId: course.id,
      courseName: index === 9 ? null : course.name,
      startedAt: hoursAgo(isLive ? 0.7 : index * 17 + dice.between(0, 9)),
      playerCount,
      machines,
      players,
    }
  })
}

/** Read again later, a match still begins when its logs do. */
const now = Date.now()
const hoursAgo = (hours: number) => new Date(now - hours * 3_600_000).toISOString()
