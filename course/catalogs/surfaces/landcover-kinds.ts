export interface LandcoverKind {
  /** A surface. */
  kind: string
  label: string
  /** The one map tag that marks the kind. */
  tags: Readonly<Record<string, string>>
  /** Whether the player may draw it. */
  drawn: boolean
}

export const landcoverKinds: readonly LandcoverKind[] = [
  { kind: 'farmland', label: 'Farmland', tags: { landuse: 'farmland' }, drawn: false },
  { kind: 'vineyard', label: 'Vineyard', tags: { landuse: 'vineyard' }, drawn: false },
  { kind: 'orchard', label: 'Orchard', tags: { landuse: 'orchard' }, drawn: false },
  { kind: 'meadow', label: 'Meadow', tags: { landuse: 'meadow' }, drawn: false },
  { kind: 'grass', label: 'Grass', tags: { landuse: 'grass' }, drawn: false },
  { kind: 'park', label: 'Park', tags: { leisure: 'park' }, drawn: false },
  { kind: 'garden', label: 'Garden', tags: { leisure: 'garden' }, drawn: false },
  { kind: 'heath', label: 'Heath', tags: { natural: 'heath' }, drawn: false },
  { kind: 'scrub', label: 'Scrub', tags: { natural: 'scrub' }, drawn: false },
  { kind: 'wetland', label: 'Wetland', tags: { natural: 'wetland' }, drawn: false },
  { kind: 'beach', label: 'Beach', tags: { natural: 'beach' }, drawn: true },
  { kind: 'dune', label: 'Dunes', tags: { natural: 'dune' }, drawn: true },
  { kind: 'rocks', label: 'Rock', tags: { natural: 'bare_rock' }, drawn: true },
  { kind: 'dirt', label: 'Dirt', tags: { surface: 'dirt' }, drawn: true },
  { kind: 'gravel', label: 'Gravel', tags: { surface: 'gravel' }, drawn: true },
  { kind: 'concrete', label: 'Paved', tags: { surface: 'concrete' }, drawn: false },
  { kind: 'pitch', label: 'Sports pitch', tags: { leisure: 'pitch' }, drawn: false },
  { kind: 'playground', label: 'Playground', tags: { leisure: 'playground' }, drawn: false },
  { kind: 'cemetery', label: 'Cemetery', tags: { landuse: 'cemetery' }, drawn: false },
  { kind: 'residential', label: 'Residential', tags: { landuse: 'residential' }, drawn: false },
]
