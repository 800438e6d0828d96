/** What a shape is called, by the slot of the prepared sources that holds it. */
import { isPlainObject } from '../../catalogs/json-value'
import { isFenceSurface } from '../../catalogs/surfaces/surface-classes'

/**
 * Several slots share one noun, such as 'Tree area' for three of them, so a label can't be turned
 * back into its slot.
 */
export const slotLabels: ReadonlyMap<string, string> = new Map([
  ['osmGolf.greens', 'Green'],
  ['osmGolf.tees', 'Tee'],
  ['osmGolf.teePads', 'Tee'],
  ['osmGolf.fairways', 'Fairway'],
  ['osmGolf.bunkers', 'Bunker'],
  ['osmGolf.roughs', 'Rough'],
  ['osmGolf.fringes', 'Fringe'],
  ['osmGolf.semiRoughs', 'Semi-rough'],
  ['osmGolf.paths', 'Cart path'],
  ['osmGolf.pathLines', 'Cart path'],
  ['osmGolf.hazards', 'Hazard'],
  ['osmGolf.holes', 'Hole routing'],
  ['osmGolf.pins', 'Pin'],
  ['osmGolf.courseBoundary', 'Out-of-bounds line'],
  ['osmGolf.otherBoundaries', 'Out-of-bounds line'],
  ['osmGolf.islands.fairways', 'Island in a fairway'],
  ['osmGolf.islands.tees', 'Island in a tee'],
  ['osmGolf.islands.bunkers', 'Island in a bunker'],
  ['osmGolf.islands.fringes', 'Island in a fringe'],
  ['osmGolf.islands.greens', 'Island in a green'],
  ['osmCtx.houseRings', 'Building'],
  ['osmCtx.roadLines', 'Road'],
  ['osmCtx.osmTreePoints', 'Tree'],
  ['osmCtx.osmForestRings', 'Tree area'],
  ['osmCtx.waterRings', 'Water'],
  ['osmCtx.oceanRings', 'Sea'],
  ['osmCtx.waterIslandRings', 'Island in water'],
  ['osmCtx.waterwayLines', 'Stream'],
  ['osmCtx.landcoverRings', 'Ground cover'],
  ['osmCtx.infrastructureLines', 'Line'],
  ['osmCtx.bridgeAreas', 'Bridge'],
  ['osmCtx.bridges', 'Bridge'],
  ['osmCtx.landmarks', 'Landmark'],
  ['canopyForestRings', 'Tree area'],
  ['canopyTreePoints', 'Tree'],
  ['osmForestRingsWithDensity', 'Tree area'],
  ['groundMap.pieces', 'Ground map piece'],
  ['waterEdges', "Water's edge"],
  ['groundBands', 'Course ground'],
  ['treeGroundBands', 'Ground under the trees'],
  ['parkingTiers', 'Car park tier'],
  ['woodTrees', "A wood's trees"],
  ['referenceImages', 'Picture'],
])

const groundBandNouns: ReadonlyMap<string, string> = new Map([
  ['rough', 'Rough'],
  ['deep_rough', 'Deep rough'],
  ['desert', 'Desert'],
  ['pine_straw', 'Pine straw'],
])

function groundBandNoun(surface: string): string {
  // The prefix is tested before the map, so a native surface needs no entry in it: with 'desert'
  // anywhere in its name it is a 'Desert', otherwise 'Deep rough'.
  if (surface.startsWith('native_')) return surface.includes('desert') ? 'Desert' : 'Deep rough'
  // A band surface without an entry gets the same noun that slotLabels has for the whole slot.
  return groundBandNouns.get(surface) ?? 'Course ground'
}

/**
 * The value refines the label for two slots only. Without a value, or for another slot, the label
 * of the slot holds, and a slot that has no entry gives undefined, which callers have to handle.
 */
export function slotLabel(slot: string, value?: unknown): string | undefined {
  // This is false for a value that is no plain object, which the string test below turns down just
  // like a missing surface.
  const surface = isPlainObject(value) && value.surface
  if (typeof surface === 'string') {
    if (slot === 'groundBands') return groundBandNoun(surface)
    // A line of another surface falls through to the slot's own 'Line'.
    if (slot === 'osmCtx.infrastructureLines' && isFenceSurface(surface)) return 'Fence'
  }
  return slotLabels.get(slot)
}
