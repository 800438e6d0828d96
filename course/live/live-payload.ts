/** Everything that the running game reads of a course, made from its draft. */

import { memoizeLatest } from '../basics/memoize-latest'
import { memoizePerRecord } from '../basics/memoize-per-record'
import type { DraftChange, ShapeRow, ShapeSettingChange } from '../draft/changes/draft-change'
import { applyHoleElementMoves } from '../layout/holes/hole-element-moves'
import type { LayoutDocument, LayoutFeature } from '../layout/layout-document'
import {
  type CourseProjection,
  canvasProjectorOf,
  canvasUnprojectorOf,
} from '../sources/trace/canvas-datum'
import { type CanvasBlock, type GridBlock, groundConverter } from './ground-grid'
import { groundBlocksInForce } from './ground-in-force'
import { elementMovesOf, liveLayoutJson, shapeSettingsJson, withLiveNames } from './live-layout'
import { clippedLayoutLayers, playedLayoutFiles } from './played-layout'
import { steadyList } from './steady-list'
import { groundBlocksJson } from './studio-records'

export type LiveProjection = CourseProjection & { outerCanvasSizeMeters?: number | null }

/** What the package that the game has of a course says of it. */
export type PackageFacts = { projection: LiveProjection }

/** Parts of the course that are not in its layout; null for one that there is not. */
export type StudioParts = {
  trees: Uint8Array | null
  scenery: Uint8Array | null
  rocks: string | null
  imagery: string | null
  waterEdges: string | null
}

export const noStudioParts: StudioParts = {
  trees: null,
  scenery: null,
  rocks: null,
  imagery: null,
  waterEdges: null,
}

export type LiveDraft = {
  layout: Pick<LayoutDocument, 'features' | 'layers' | 'layouts'>
  /** By which the game knows the shapes that it has loaded. */
  namesInGame: readonly Pick<LayoutFeature, 'id' | 'name'>[]
  layoutChanges: readonly DraftChange[]
  /** Reshaped ground and settings of single shapes. */
  gameChanges: readonly DraftChange[]
  rowOf(featureId: string): ShapeRow | null
  /** Null while unknown. */
  storedGround: readonly GridBlock[] | null
  parts: StudioParts
}

export type LiveStudio = StudioParts & {
  ground: string | null
  shapes: string | null
  shapeNames: string | null
}
export type LiveFiles = {
  layoutJson: string
  layoutShapes: Uint8Array<ArrayBuffer>
  /** The drawing as UTF-8. */
  layoutSvg: Uint8Array<ArrayBuffer>
  studio: LiveStudio
}

export function buildLivePayload(
  courseId: string,
  { layout, namesInGame, layoutChanges, gameChanges, rowOf, storedGround, parts }: LiveDraft,
  { projection }: PackageFacts,
): LiveFiles {
  const { canvasSizeMeters, outerCanvasSizeMeters } = projection
  const features = withLiveNames(layout.features, namesInGame)
  const layers = clippedLayoutLayers(
    { features, layers: layout.layers },
    canvasSizeMeters,
    outerCanvasSizeMeters ?? undefined,
  )
  const { shapes, svg } = playedLayoutFiles(layers, canvasSizeMeters)
  const holes = applyHoleElementMoves(layout.layouts, elementMovesOf(layoutChanges), projection)
  const settings = gameChanges.filter(
    (change): change is ShapeSettingChange => change.op === 'shapeSetting',
  )
  return {
    layoutJson: liveLayoutJson(courseId, holes),
    layoutShapes: shapes,
    layoutSvg: svg,
    studio: {
      ...parts,
      ground: storedGround && groundText(canvasGroundBlocks(storedGround, gameChanges, projection)),
      shapes: shapeSettingsJson(features, settings, rowOf),
      shapeNames: namesText(namesInGame),
    },
  }
}

const groundText = memoizePerRecord(groundBlocksJson)
const namesText = memoizePerRecord((names: LiveDraft['namesInGame']) =>
  names.length > 0 ? JSON.stringify(names) : null,
)

/** Each canvas keeps what it has converted. */
const converterFor = memoizePerRecord((projection: LiveProjection) =>
  groundConverter(canvasUnprojectorOf(projection), canvasProjectorOf(projection, false)),
)

const groundChanges = steadyList<DraftChange>()
const groundInForce = memoizeLatest(groundBlocksInForce)

/** The ground in force as the game has it; the same list while nothing changed. */
export const canvasGroundBlocks = (
  storedGround: readonly GridBlock[],
  changes: readonly DraftChange[],
  projection: LiveProjection,
): CanvasBlock[] =>
  converterFor(projection)(
    groundInForce(storedGround, groundChanges(changes.filter(({ op }) => op === 'groundBlock'))),
  )
