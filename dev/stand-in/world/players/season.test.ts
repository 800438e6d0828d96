import { expect, test } from 'vitest'
import { holesOf, isHoled, strokesOf } from '../../play/round-figures'
import { seedState } from '../../state'
import { clubOf } from './bag'

const { rounds } = seedState()
const played = rounds.filter(({ isPractice, abandoned }) => !isPractice && !abandoned)
const shots = rounds.flatMap(round => round.shots)

test('a season holds ten thousand believable shots', () => {
  expect(rounds.filter(({ isPractice }) => isPractice)).toHaveLength(25)
  expect(shots.length).toBeGreaterThan(9000)
  const ids = new Set(shots.map(({ id }) => id))
  expect(ids.size).toBe(shots.length)
  const scores = played
    .filter(({ holes }) => holes.length === 18)
    .map(round => [...holesOf(round).values()].reduce((sum, hole) => sum + strokesOf(hole), 0))
  const average = scores.reduce((sum, score) => sum + score, 0) / scores.length
  expect(scores.length).toBeGreaterThanOrEqual(39)
  expect(average).toBeGreaterThan(76)
  expect(average).toBeLessThan(92)
})

test('every hole is played out, each shot from where the one before it ended', () => {
  for (const round of played) {
    for (const hole of holesOf(round).values()) {
      expect(isHoled(hole), `${round.id}, hole ${hole[0]!.holeNumber}`).toBe(true)
      for (const [index, shot] of hole.entries()) {
        const before = hole[index - 1]
        if (!before || before.penaltyType) continue
        expect([shot.startX, shot.startY]).toEqual([before.endX, before.endY])
      }
    }
  }
})

test('full swings fly about as far as their club does', () => {
  const drives = shots.filter(shot => shot.clubUsed === 'DR' && !shot.ignored)
  const mean = drives.reduce((sum, shot) => sum + shot.rawCarryYards!, 0) / drives.length
  expect(Math.abs(mean - clubOf('DR').carry)).toBeLessThan(12)
})
