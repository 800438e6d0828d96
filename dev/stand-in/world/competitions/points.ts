/** Ranks, and what they are worth once an event or a challenge is final. */
import type { EventTier } from '../../../../server/types/tournaments'

const winnerPoints: Record<EventTier, number> = { major: 750, standard: 500, side: 300 }

type Ranked<Item> = { item: Item; rank: number; tied: boolean; points: number | null }

/** Best first. Equal worths share a rank and the points of their places. */
export function rank<Item>(
  items: Item[],
  worth: (item: Item) => number,
  tier: EventTier | null = null,
): Ranked<Item>[] {
  const sorted = [...items].sort((a, b) => worth(a) - worth(b))
  return sorted.map(item => {
    const first = sorted.findIndex(other => worth(other) === worth(item))
    const sharing = sorted.filter(other => worth(other) === worth(item)).length
    const shares = Array.from({ length: sharing }, (_, index) => 0.86 ** (first + index))
    const points = tier && (winnerPoints[tier] * shares.reduce((a, b) => a + b, 0)) / sharing
    return {
      item,
      rank: first + 1,
      tied: sharing > 1,
      points: points && Math.round(points),
    }
  })
}

type Result = { userId: string; place: number | null; points: number | null }

/** What players have won in a season, best first. */
export function rankSeason(results: readonly Result[]) {
  const players = new Map<string, { played: number; wins: number; points: number }>()
  for (const { userId, place, points } of results) {
    if (points === null) continue
    const sum = players.get(userId) ?? { played: 0, wins: 0, points: 0 }
    players.set(userId, {
      played: sum.played + 1,
      wins: sum.wins + (place === 1 ? 1 : 0),
      points: sum.points + points,
    })
  }
  const sums = [...players].map(([userId, sum]) => ({ userId, ...sum }))
  return rank(sums, ({ points }) => -points)
}
