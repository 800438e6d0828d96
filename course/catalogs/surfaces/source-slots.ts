/** The slots of a course's prepared sources, in the order their units stand. */
export const sourceSlots = [
  'osmCtx.houseRings',
  'osmCtx.roadLines',
  'osmCtx.osmTreePoints',
  'osmCtx.osmForestRings',
  'osmCtx.waterRings',
  'osmCtx.oceanRings',
  'osmCtx.waterIslandRings',
  'osmCtx.waterwayLines',
  'osmCtx.landcoverRings',
  'osmCtx.infrastructureLines',
  'osmCtx.bridgeAreas',
  'osmCtx.landmarks',
  'osmCtx.bridges',
  'osmGolf.tees',
  'osmGolf.teePads',
  'osmGolf.greens',
  'osmGolf.fairways',
  'osmGolf.bunkers',
  'osmGolf.roughs',
  'osmGolf.fringes',
  'osmGolf.paths',
  'osmGolf.pathLines',
  'osmGolf.hazards',
  'osmGolf.holes',
  'osmGolf.pins',
  'osmGolf.courseBoundary',
  'osmGolf.otherBoundaries',
  'osmGolf.islands.fairways',
  'osmGolf.islands.tees',
  'osmGolf.islands.bunkers',
  'osmGolf.islands.fringes',
  'osmGolf.islands.greens',
  'osmGolf.collars',
  'osmGolf.semiRoughs',
  'canopyForestRings',
  'canopyTreePoints',
  'osmForestRingsWithDensity',
  'groundMap.pieces',
  'waterEdges',
  'groundSettings',
  'groundBands',
  'treeGroundBands',
  'parkingTiers',
  'woodTrees',
  'referenceImages',
] as const

export type SourceSlot = (typeof sourceSlots)[number]

const slotIndexes = new Map<string, number>(sourceSlots.map((slot, index) => [slot, index]))

/** The slot's place in `sourceSlots`, or -1 for any other path. */
export function slotIndexOf(slot: string): number {
  return slotIndexes.get(slot) ?? -1
}
