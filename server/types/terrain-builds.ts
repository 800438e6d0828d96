/** The making of terrain for the cache that all courses share. */
import type { FlatCanvasPlan } from './directory'

/** Level, row and column of the world grid. */
export type TileKey = [level: number, y: number, x: number]

export type NewTerrainBuild = {
  datasetKey: string
  files: { fileName: string; fileSizeBytes: number }[]
  processorVersion: number
  plan?: FlatCanvasPlan
  /** The files join what the cache has already. */
  merge?: boolean
}

export type BegunTerrainBuild = {
  buildId: string
  /** One for each file, in their order. */
  uploads: { uploadUrl: string; s3Uri: string }[]
}

export type TerrainBuildEnd =
  /** It is given up, and why. */
  | { error: string }
  | {
      files: Record<string, string>
      minMax: unknown
      outputCrs: unknown
      sizeBytes: number
      merge: boolean
    }

export type TilePlan = {
  inner: TileKey[]
  outer: TileKey[]
  /** The coarse ground beneath the canvas. */
  global?: { box: number[]; tiles: TileKey[] }
  innerMeters?: number
  outerMeters?: number
  /** How many needed tiles the cache holds already. */
  reused: number
}

export type TilesEnd = {
  files: Record<string, string>
  outputCrs: string
  sizeBytes: number
  /** False asks for an answer at once; the state is then read until it is no longer pending. */
  wait: boolean
  datum?: unknown
}

export type TilesState = { pending?: boolean; state?: string; error?: string; manifests?: unknown }
