const markedSurfaces = new Set(['out_of_bounds', 'hazard', 'lake', 'river', 'ocean'])

/** Whether the surface's edge can carry a painted line and stakes. */
export const hasBoundaryMarking = (surface: string) => markedSurfaces.has(surface)
