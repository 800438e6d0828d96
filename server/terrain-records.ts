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
export function readImport(survey: ElevationSourceGroup): ElevationSourceGroup {
  const { sourceLabel, group, items } = survey
  const files = Array.isArray(items) ? items.filter(isPlainObject) : []
  return {
    ...survey,
    sourceLabel: textOf(sourceLabel),
    group: textOf(group),
    items: files.map(({ downloadURL, downloadUrl, ...file }) => file),
  }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined)
