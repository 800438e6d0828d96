import type { GeoBox, OsmElement, OsmMapOptions, OsmMapResult } from '../../bridge/types/map-data'
import { createTaskSlots } from '../task-slots'

const largestArea = 0.25
const deepestSplit = 3
const freshFor = 5 * 60_000
const largestCache = 32

const boxKey = ({ minLon, minLat, maxLon, maxLat }: GeoBox) =>
  [minLon, minLat, maxLon, maxLat].map(value => value.toFixed(5)).join(',')

function isUsableBox(box: GeoBox): boolean {
  const { minLon, minLat, maxLon, maxLat } = box ?? {}
  return (
    [minLon, minLat, maxLon, maxLat].every(Number.isFinite) &&
    minLon < maxLon &&
    minLat < maxLat &&
    (maxLon - minLon) * (maxLat - minLat) <= largestArea
  )
}

/** South-west, south-east, north-west, north-east. */
function quarters({ minLon, minLat, maxLon, maxLat }: GeoBox): GeoBox[] {
  const midLon = (minLon + maxLon) / 2
  const midLat = (minLat + maxLat) / 2
  return [
    { minLon, minLat, maxLon: midLon, maxLat: midLat },
    { minLon: midLon, minLat, maxLon, maxLat: midLat },
    { minLon, minLat: midLat, maxLon: midLon, maxLat },
    { minLon: midLon, minLat: midLat, maxLon, maxLat },
  ]
}

/** Asks the OpenStreetMap API for boxes, gently: few requests at once, answers kept for a while. */
export function createOsmMap(options: { apiBase: string; userAgent: string }) {
  const inSlot = createTaskSlots(2)
  const cache = new Map<string, { answer: OsmMapResult; at: number }>()

  const ask = (box: GeoBox): Promise<OsmMapResult> =>
    inSlot(async () => {
      const response = await fetch(`${options.apiBase}/map.json?bbox=${boxKey(box)}`, {
        headers: { 'User-Agent': options.userAgent, Accept: 'application/json' },
      })
      const { status } = response
      if (response.ok) {
        const { elements } = (await response.json()) as { elements?: OsmElement[] }
        return { ok: true, elements: elements ?? [], fetchedAt: new Date().toISOString() }
      }
      const text = await response.text().catch(() => '')
      if (status === 429 || status === 509) {
        const retryAfter = Number(response.headers.get('retry-after'))
        return { ok: false, error: 'rate_limited', status, ...(retryAfter ? { retryAfter } : {}) }
      }
      const tooMany = status === 400 && /too many nodes/i.test(text)
      return { ok: false, error: tooMany ? 'too_many_nodes' : 'http', status }
    })

  const fetchBox = async (box: GeoBox, depth: number): Promise<OsmMapResult> => {
    const whole = await ask(box)
    if (whole.ok || whole.error !== 'too_many_nodes' || depth >= deepestSplit) return whole
    const merged = new Map<string, OsmElement>()
    for (const quarter of quarters(box)) {
      const part = await fetchBox(quarter, depth + 1)
      if (!part.ok) return part
      for (const element of part.elements) {
        const key = `${element.type}/${element.id}`
        const kept = merged.get(key)
        if (!kept || element.version > kept.version) merged.set(key, element)
      }
    }
    return { ok: true, elements: [...merged.values()], fetchedAt: new Date().toISOString() }
  }

  return async function osmMap(box: GeoBox, { fresh }: OsmMapOptions = {}): Promise<OsmMapResult> {
    if (!isUsableBox(box)) return { ok: false, error: 'bad_bbox', status: 0 }
    const key = boxKey(box)
    const kept = cache.get(key)
    if (!fresh && kept && Math.abs(Date.now() - kept.at) < freshFor) return kept.answer
    const answer = await fetchBox(box, 0)
    if (answer.ok) {
      // Last in line again: the entries dropped are those stored longest ago.
      cache.delete(key)
      cache.set(key, { answer, at: Date.now() })
      for (const oldest of cache.keys()) {
        if (cache.size <= largestCache) break
        cache.delete(oldest)
      }
    }
    return answer
  }
}
