/**
 * The records of an editable course layout: what the layout builder makes, the
 * map editor edits and the page receives from the layout worker. Coordinates are
 * canvas metres, x east and y south; rings are open (no closing point).
 */

import type { DigProfile } from '../catalogs/surfaces/dig-profile'
import type { SurfaceRef } from '../catalogs/surfaces/surface-classes'
import type { TreeChoiceText } from '../catalogs/trees/tree-species-choice'
import type { Line, Point } from '../geometry/point'
import type { PinDay, PinPosition } from '../sources/golf/hole-element-move'
import type { BuildingRecord } from '../sources/map/building-record'
import type { RoofFace } from '../sources/map/map-context'

export type CurveMode = 'catmull-rom' | 'bezier' | 'arc'
export type NodeType = 'cusp' | 'smooth' | 'symmetric' | 'auto'
export type RenderType = 'polygon' | 'line' | 'point'

/** x, y and the full width in metres measured there. */
export type WidthSample = [x: number, y: number, width: number]

/** How a tee's ground is made level. */
export interface FlattenSettings {
  enabled: boolean
  boundaryInset: number
  blendDistanceMeters: number
  smoothingIterations: number
}

/** How the ground along a path or river is smoothed. */
export interface SmoothingSettings {
  enabled: boolean
  blendDistanceMeters: number
  iterations: number
}

export interface LayoutFeature extends SurfaceRef {
  id: string
  name: string
  color: string
  points: Point[]
  visible: boolean
  layerId: string
  opacity?: number
  /** The shapes that a new one was made of in the editor, as by copying, splitting or merging. */
  madeOf?: readonly string[]

  /** Missing counts as a polygon. */
  renderType?: RenderType
  strokeWidth?: number
  lineCap?: 'round' | 'butt' | 'square'
  pointRadius?: number

  curveEnabled: boolean
  curveMode?: CurveMode
  curveTension?: number
  curveSegments?: number
  /**
   * Per segment its two cubic controls, or none when it is straight. A polygon's last
   * segment runs back to its first node.
   */
  bezierControls?: Line[]
  nodeTypes?: NodeType[]

  bridgeType?: string

  osmTags?: Record<string, string>
  osmRef?: string

  digProfile?: DigProfile
  flatten?: FlattenSettings
  smooth?: SmoothingSettings
  showLine?: boolean
  showStakes?: boolean

  hazardType?: string
  hazardKey?: string
  hazardCutout?: true
  outOfBoundsMode?: 'inner' | 'outer'
  /** Why the course does not play this boundary. */
  notPlayed?: string

  desertGround?: 'bare' | 'scrub'
  plantCover?: number
  rockCover?: number
  /** The rock cover was set for this shape, not taken from the ground. */
  rockCoverOwn?: true

  houseType?: string
  houseMesh?: string
  houseScheme?: string
  houseSpacingCm?: number
  roofFaces?: RoofFace[]
  buildingRow?: BuildingRecord
  landmarkRow?: string

  treeType?: TreeChoiceText
  treeSpacingCm?: number

  widthSamples?: WidthSample[]
  /** Widths that a player set, laid over the measured ones. */
  widthSetSamples?: WidthSample[]
}

export interface LayoutLayer {
  id: string
  name: string
  visible: boolean
  opacity: number
  locked: boolean
  /** Membership and paint order, bottom first. */
  featureIds: string[]
  kind?: string
}

interface HolePlace {
  id: string
  x: number
  y: number
  label?: string
}

export interface TeeBox extends HolePlace {
  type: 'teeBox'
  /** Element key of the pin this tee plays to, when it has one of its own. */
  target?: string
}

export interface AimPoint extends HolePlace {
  type: 'aimPoint'
}

export interface Pin extends HolePlace {
  type: 'pin'
  pinDay?: PinDay
  pinPosition?: PinPosition
}

export interface DropZone {
  id: string
  type: 'dropZone'
  x: number
  y: number
}

export interface HoleLayout {
  holeNumber: number
  par: number
  parWomen?: number
  handicapIndex: number
  handicapIndexWomen?: number
  teeBoxes: TeeBox[]
  aimPoint: AimPoint | null
  pins: Pin[]
  dropZones?: DropZone[]
  /** The line of play from tee to green, at least two points. */
  playLine?: Point[]
}

/** What a feature is generated from when it was not drawn from a ring of its own. */
export type DerivedFrom =
  | { kind: 'ground' | 'treeGround' | 'boundary' }
  | { kind: 'teePad'; pad: string }
  | { kind: 'parkingTiers' | 'collars' | 'semiRoughs'; of: string }

/** Which prepared sources a feature was drawn from. */
export interface FeatureSource {
  pointsId: string | null
  unitIds: string[]
  role: string
  /** Editing the feature may write back to its source. */
  editable: boolean
  derived?: DerivedFrom
  /** The feature is cut from its source ring. */
  piece?: true
  /** Per node of a piece, the source ring's node it sits on; null for a new one. */
  pieceNodes?: (number | null)[]
}

/** A whole layout with stable ids, and where each feature came from. */
export interface LayoutDocument {
  layers: LayoutLayer[]
  features: LayoutFeature[]
  layouts: HoleLayout[]
  sources: Map<string, FeatureSource>
}
