/** Surfaces a player chooses from, with the words shown for them. */

export interface LabelledSurface {
  surface: string
  label: string
  /** Whether the player may draw it. */
  drawn: boolean
}

const roughKindSurfaces = ['deep_rough', 'desert', 'rough'] as const

export const roughSurfaceLabels = {
  deep_rough: 'Deep rough',
  desert: 'Desert',
  rough: 'Rough',
} as const satisfies Record<(typeof roughKindSurfaces)[number], string>

/** What may be drawn as a band of the course's native ground. */
export const nativeBandSurfaces = ['deep_rough', 'desert'] as const

export const pavingSurfaces: readonly LabelledSurface[] = [
  { surface: 'concrete', label: 'Paving or car park', drawn: true },
]

export const lineSurfaceLabels: readonly LabelledSurface[] = [
  { surface: 'fence', label: 'Fence', drawn: true },
  { surface: 'chainlink', label: 'Chain-link fence', drawn: true },
  { surface: 'wood', label: 'Wooden fence', drawn: true },
  { surface: 'picket', label: 'Picket fence', drawn: true },
  { surface: 'railing', label: 'Railing', drawn: true },
  { surface: 'guard_rail', label: 'Guard rail', drawn: true },
  { surface: 'wall', label: 'Wall', drawn: true },
  { surface: 'stone_wall', label: 'Stone wall', drawn: true },
  { surface: 'hedge', label: 'Hedge', drawn: true },
  { surface: 'railway', label: 'Railway', drawn: false },
  { surface: 'power_line', label: 'Power line', drawn: false },
]
