import { fileURLToPath } from 'node:url'
import { startStandIn } from '../dev/stand-in/start'
import { openTestPage } from '../e2e/test-page'
import type { BuildMap } from '../server/types/courses'
import type { RoundDetail } from '../server/types/rounds'
import type { ClubShot } from '../server/types/stats'
import { dbscanShots } from '../ui/player/shared/cluster-shots'
import type { Figure } from './figure'
import { framesWhile, reportFrames } from './frame-times'

// Benchmarks run from dist/bench.
const root = fileURLToPath(new URL('../..', import.meta.url))

/** Grouping a club's shots, drawing them, pointing at them, and opening the map of a hole. */
export async function run(): Promise<Figure[]> {
  process.env.NODE_ENV = 'production'
  const server = await startStandIn({ port: 0 })
  const ask = async <Reply>(path: string, options: RequestInit = {}): Promise<Reply> => {
    const reply = await fetch(server.address + path, options)
    return reply.json() as Promise<Reply>
  }
  const login = await ask<{ tokens: { accessToken: string } }>('/api/auth/login', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ email: 'player@tesk.test', password: 'teskgolf' }),
  })
  const headers = { Authorization: `Bearer ${login.tokens.accessToken}` }
  const { items } = await ask<{ items: ClubShot[] }>('/api/stats/club-shots?club=DR', { headers })
  const round = await ask<RoundDetail>('/api/rounds/round-2', { headers })
  const { downloadUrl } = await ask<{ downloadUrl: string }>(
    `/api/courses/builds/${round.round.courseVersionId}/map`,
    { headers },
  )
  const map = (await (await fetch(downloadUrl)).json()) as BuildMap

  const flown = items.filter(shot => shot.rawCarryYards !== null && shot.rawOfflineYards !== null)
  /** The same pattern with as many shots as asked for. */
  const many = (count: number) =>
    Array.from({ length: count }, (_, index) => {
      const shot = flown[index % flown.length]!
      const moved = (value: number) => value + Math.sin(index) * 3
      return {
        ...shot,
        id: String(index),
        rawCarryYards: moved(shot.rawCarryYards!),
        rawOfflineYards: moved(shot.rawOfflineYards!),
      }
    })
  for (const count of [2000, 10_000]) {
    const shots = many(count)
    const times = Array.from({ length: 9 }, () => {
      const start = performance.now()
      dbscanShots(
        shots,
        ({ rawCarryYards }) => rawCarryYards,
        ({ rawOfflineYards }) => rawOfflineYards,
      )
      return performance.now() - start
    }).sort((a, b) => a - b)
    console.log(`group ${count} shots: ${times[4]!.toFixed(1)} ms`)
  }

  const { page, close } = await openTestPage(root, 'e2e/player/player-page.tsx')
  try {
    await page.waitForFunction(() => window.player)
    const opened = await page.evaluate(
      async ([build, detail]) => {
        const times: number[] = []
        for (const { holeNumber } of detail.round.holes) {
          times.push(await window.player.openMap(build, detail, holeNumber))
        }
        return times
      },
      [map, round] as const,
    )
    const sorted = opened.toSorted((a, b) => a - b)
    const figures: Figure[] = [
      { what: 'map of a hole opens', value: sorted[9]!, aim: 50, unit: 'ms' },
    ]
    console.log(
      `open the map of a hole: median ${sorted[9]!.toFixed(0)} ms, slowest ${sorted.at(-1)!.toFixed(0)} ms`,
    )
    for (const count of [2000, 10_000]) {
      const drawn = await page.evaluate(shots => window.player.openChart(shots), many(count))
      console.log(`draw ${count} shots: ${drawn.toFixed(0)} ms`)
      const rows = await page.locator('.row').all()
      const point = async () => {
        for (let turn = 0; turn < 5; turn++) for (const row of rows) await row.hover()
      }
      const frames = await framesWhile(page, point)
      figures.push(reportFrames(`statistics, point at one of ${count} shots`, frames))
    }
    return figures
  } finally {
    await close()
    await server.close()
  }
}
