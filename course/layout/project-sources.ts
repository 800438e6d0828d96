/**
 * The one way from a course's prepared sources to the layout that is edited. The layout worker
 * builds whole courses with it and the page the few shapes that an edit touched, so both give
 * the same ids to the same shapes.
 */

import type { Line } from '../geometry/point'
import {
  type DecodedSources,
  type DecodeMemory,
  decodePreparedSources,
} from '../sources/document/decode-sources'
import type { PreparedSources } from '../sources/document/prepared-sources'
import type { CanvasHeightmap } from '../sources/terrain/canvas-heightmap'
import type { TraceInput } from '../sources/trace/trace-input'
import type { TreeSetResult } from '../sources/trees/course-tree-set'
import { buildCourseLayout } from './build-course-layout'
import { applyGroundSettingsToLooks } from './ground-setting-looks'
import { applyHoleElementMoves } from './holes/hole-element-moves'
import type { HoleLayout, LayoutDocument } from './layout-document'
import type { LayoutOptions } from './layout-options'
import { type PreparedCourse, preparedLayoutOptions } from './prepared-layout-options'
import { withStableIds } from './stable-feature-ids'

export type NativeGround = 'parkland' | 'desert'

export interface LayoutSettings {
  input: TraceInput
  /** The course's stored hole layouts; without them the holes are furnished anew. */
  layouts?: HoleLayout[] | null
  nativeGround?: NativeGround
  options?: LayoutOptions
  heightmap?: CanvasHeightmap | null
  treeSet?: TreeSetResult | null
  yardFences?: readonly Line[] | null
}

export function projectSourcesToLayout(
  sources: PreparedSources,
  settings: LayoutSettings,
): LayoutDocument {
  return layoutOfDecoded(sources, decodeForLayout(sources), settings)
}

export function decodeForLayout(sources: PreparedSources, memory?: DecodeMemory): DecodedSources {
  return decodePreparedSources(applyGroundSettingsToLooks(sources), memory)
}

/** For callers that want the decoded sources too; decoding takes as long as many a build. */
export function layoutOfDecoded(
  sources: PreparedSources,
  decoded: DecodedSources,
  settings: LayoutSettings,
): LayoutDocument {
  const { layouts, nativeGround = 'parkland', yardFences, options } = settings
  const input = { ...settings.input, nativeGround }
  const prepared = preparedCourseOf(decoded, settings)
  const built = buildCourseLayout({ vectorGPSObject: {} }, input, input.canvasSize, {
    ...preparedLayoutOptions(input, prepared, layouts),
    ...(yardFences && { yardFenceLines: yardFences }),
    ...options,
    unplayedBoundaries: true,
  })
  return {
    ...withStableIds(built, sources, decoded),
    layouts: layouts ?? furnishedHoles(built.holeLayouts, input),
  }
}

function preparedCourseOf(
  { prepared }: Pick<DecodedSources, 'prepared'>,
  { heightmap, treeSet }: Omit<LayoutSettings, 'input'>,
): PreparedCourse {
  return {
    ...(prepared as unknown as PreparedCourse),
    ...(treeSet && { treeSet }),
    ...(heightmap && { heightmap }),
  }
}

function furnishedHoles(built: readonly HoleLayout[], input: TraceInput): HoleLayout[] {
  const { center, outputCrs, canvasSize, holeElementMoves = [], frozenHoles = [], holes } = input
  const projection = { center, outputCrs, canvasSizeMeters: canvasSize }
  const moved = applyHoleElementMoves(built, holeElementMoves ?? [], projection, frozenHoles ?? [])
  return moved.map(layout => {
    if (typeof layout.par === 'number') return layout as HoleLayout
    const hole = holes?.find(({ number }) => number === layout.holeNumber)
    return { ...layout, par: hole?.par ?? 4, handicapIndex: hole?.handicapIndex ?? 0 }
  })
}
