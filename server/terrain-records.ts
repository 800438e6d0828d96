/**
 * What players' launchers have told of a course's ground, as all others read it. They may have told anything,
 * and a page that fails at it is lost to everybody.
 */
import { isPlainObject } from '../course/catalogs/json-value'
import type { ElevationSourceGroup, TerrainBuildRecord } from './types/directory'

export function readTerrainBuild(build: TerrainBuildRecord): TerrainBuildRecord {
  const { minMeters, maxMeters } = build.minMax?.inner ?? {}
  const hasRange = Number.isFinite(minMeters) && Number.isFinite(maxMeters)
  return {
    ...build,
    files: isPlainObject(build.files) ? build.files : {},
    minMax: hasRange ? build.minMax : null,
  }
}

/** A survey that a player has imported. It has files of that player's machine alone, and no address to fetch. */
export function readImport({ sourceLabel, items, ...group }: ElevationSourceGroup) {
  const files = Array.isArray(items) ? items.filter(isPlainObject) : []
  return {
    ...group,
    sourceLabel: String(sourceLabel),
    items: files.map(({ downloadURL, downloadUrl, ...file }) => file),
  }
}
