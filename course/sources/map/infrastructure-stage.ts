/*
 * Reads railways, power lines, walls, hedges and fences as projected lines, and bridge outlines as
 * areas. Each way is first checked for being a bridge and only then classified by its tags, so it
 * ends up in one of the two lists or in neither.
 */
import { meaningfulOsmTags } from '../../catalogs/buildings/osm-tags'
import { type LayerSource, type OsmTags, osmPoints } from '../../catalogs/osm-element'
import type { Projector } from '../../geometry/point'
import { attachRingOrigin } from '../document/shape-provenance'
import type { InfrastructureResult } from './map-context'
import { projectRing } from './project-ring'

const wallBarriers = new Set(['wall', 'retaining_wall', 'city_wall', 'jersey_barrier'])
const hedgeBarriers = new Set(['hedge', 'hedge_bank'])

const fenceSurfaceOfType = new Map([
  ['chain_link', 'chainlink'],
  ['chainlink', 'chainlink'],
  ['wood', 'wood'],
  ['split_rail', 'wood'],
  ['post_and_rail', 'wood'],
  ['picket', 'picket'],
  ['paling', 'picket'],
  ['metal_bars', 'iron'],
])

/**
 * The first match wins, in the order railway, power line, barrier, so a railway that also carries
 * a barrier tag is a railway. A barrier that is neither wall nor hedge is treated as a fence,
 * whatever its value; null means that none of these tags applies.
 */
export function infrastructureClassOf(tags: OsmTags): { surface: string; source: string } | null {
  const { railway, power, barrier } = tags
  if (railway) return { surface: 'railway', source: `railway=${railway}` }
  if (power === 'line' || power === 'minor_line') {
    return { surface: 'power_line', source: `power=${power}` }
  }
  if (!barrier) return null
  const source = `barrier=${barrier}`
  if (wallBarriers.has(barrier)) {
    const isStone = tags.wall === 'dry_stone' || tags.wall === 'stone' || tags.material === 'stone'
    return { surface: isStone ? 'stone_wall' : 'wall', source }
  }
  if (hedgeBarriers.has(barrier)) return { surface: 'hedge', source }
  const { fence_type: fenceType } = tags
  // The fence type is asked before the barrier: barrier=guard_rail with fence_type=wood gives
  // "wood", and only without a known fence type does plainFence decide.
  return {
    surface: fenceSurfaceOfType.get(fenceType ?? '') ?? plainFence(barrier, fenceType),
    source: fenceType ? `${source} fence_type=${fenceType}` : source,
  }
}

function plainFence(barrier: string, fenceType: string | undefined): string {
  if (barrier === 'guard_rail') return 'guard_rail'
  return fenceType === 'railing' || barrier === 'handrail' ? 'railing' : 'fence'
}

export async function infrastructureStage(
  source: LayerSource,
  project: Projector,
): Promise<InfrastructureResult> {
  const result: InfrastructureResult = { lines: [], bridgeAreas: [] }
  const { elements } = await source('infrastructure')
  for (const element of elements) {
    const line = osmPoints(element.geometry)
    if (element.type !== 'way' || line.length === 0) continue
    const tags = element.tags ?? {}
    const kept = meaningfulOsmTags(tags)
    // Tested ahead of the classes, so a bridge outline that also carries a railway tag does not
    // become a railway line.
    if (tags.man_made === 'bridge') {
      // A closed ring repeats its first point, so even a triangle needs four.
      if (line.length < 4) continue
      // The origin is attached to the points as they were mapped, before they are projected.
      const points = projectRing(attachRingOrigin(line, element, 'polygon'), project)
      result.bridgeAreas.push({ tags: kept ?? {}, points })
      continue
    }
    const kind = infrastructureClassOf(tags)
    if (!kind) continue
    const points = projectRing(attachRingOrigin(line, element, 'line'), project)
    result.lines.push({ ...kind, tags: kept, points })
  }
  return result
}
