/** What the export of a design's own meshes says, as far as bringing them over reads it. */

export type ListedKind =
  | 'blueprintLogic'
  | 'effect'
  | 'sound'
  | 'light'
  | 'decal'
  | 'animated'
  | 'material'
  | 'terrain'
  | 'noGround'
  | 'importFolder'
  | 'sky'
  | 'exportFailed'
  | 'convertFailed'
  | 'overAllowance'
  | 'other'

/** An actor that does not come across. */
export type ListedActor = {
  actor: string
  class: string
  /** A later export may know more kinds. */
  kind: ListedKind | (string & {})
  why: string
}

export type PlacedInstance = {
  id: string
  /** The id of its mesh. */
  mesh: string
  actor: string
  /** In metres on the course's canvas. */
  canvas: [x: number, y: number]
  yawDeg: number
  scale: number
  /** Nine numbers: the rotation that is left after the yaw. */
  residual?: number[] | null
  /** Metres above the ground. */
  liftM?: number | null
}

export type AssetManifest = {
  meshes: { id: string; name: string; file: string }[]
  instances: PlacedInstance[]
  listed: ListedActor[]
}

export const listedKindLabels: Record<ListedKind, string> = {
  blueprintLogic: 'Blueprint logic',
  effect: 'Effects',
  sound: 'Sound',
  light: 'Lights',
  decal: 'Decals',
  animated: 'Animated meshes',
  material: 'Materials not plain PBR (brought as plain PBR)',
  terrain: 'Ground shaping',
  noGround: 'No ground under it',
  importFolder: "In the import's folders",
  sky: 'Sky and fog',
  exportFailed: "Couldn't be exported",
  convertFailed: "Couldn't be converted",
  overAllowance: "Past the conversion's allowance",
  other: 'Other',
}
