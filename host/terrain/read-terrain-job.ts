/**
 * Reads what a page asks to have built. Much of it comes from other players, who list surveys and whose
 * launchers tell of earlier builds, and it ends on the command lines of programs. So each value becomes what
 * it has to be here, or is left out, and nothing after this doubts it.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { ElevationSourceItem, TerrainJobPayload } from '../../bridge/types/terrain'
import { isPlace, isPlainObject } from '../../course/catalogs/json-value'
import { isWebAddress } from '../desktop/fetch-bytes'

const recordOf = (value: unknown) => (isPlainObject(value) ? value : {})
const numberOf = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined)
const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** `importsFolder` has the surveys that this player has imported for the course: others may list them for any. */
export async function readTerrainJob(
  given: unknown,
  importsFolder: string,
  server: string,
): Promise<TerrainJobPayload> {
  const job = recordOf(given)
  const { center } = recordOf(job.coordinates)
  const { terrain, overlays } = recordOf(job.tasksEnabled)
  const { google, bing, hillshade } = recordOf(overlays)
  return {
    tasksEnabled: {
      terrain: terrain !== false,
      overlays: { google: google === true, bing: bing === true, hillshade: hillshade === true },
    },
    coordinates: isPlace(center) ? { inner: [], outer: [], center } : undefined,
    distance: numberOf(job.distance),
    dataSource: { items: await readSurveyFiles(job, importsFolder) },
    hillshadeSource: readHeightmap(job.hillshadeSource, server),
    sourceCrsProj4: readCrsText(job.sourceCrsProj4),
  }
}

/** What is shaded is shown to everybody: nothing that only this player's machine or network can read. */
function readHeightmap(source: unknown, server: string): TerrainJobPayload['hillshadeSource'] {
  const { rawHeightmapUrl, ...range } = recordOf(source)
  const [minMeters, maxMeters] = [numberOf(range.minMeters), numberOf(range.maxMeters)]
  const url = textOf(rawHeightmapUrl) ?? ''
  const isPublic = /^https:\/\//i.test(url) || url.startsWith(`${new URL(server).origin}/`)
  if (!isPublic || minMeters === undefined || maxMeters === undefined) return undefined
  return { rawHeightmapUrl: url, minMeters, maxMeters }
}

async function readSurveyFiles(
  { dataSource, chosenCrs }: Record<string, unknown>,
  importsFolder: string,
): Promise<ElevationSourceItem[]> {
  const { items } = recordOf(dataSource)
  const imported = await importedFiles(importsFolder)
  return (Array.isArray(items) ? items : []).map(recordOf).flatMap(item => {
    const title = textOf(item.title) ?? textOf(item.name)
    const about = { title, boundingBox: readBox(item.boundingBox) }
    const id = textOf(item._importFileId)
    if (id) {
      const _file = imported.get(id)
      if (!_file) throw new Error(`${title ?? id}: It is not on this machine`)
      // Only the file itself and its owner tell where it lies.
      return { ...about, _file, crs: readCrs(chosenCrs, 'user') }
    }
    const downloadURL = textOf(item.downloadURL) ?? textOf(item.downloadUrl)
    return isWebAddress(downloadURL) ? { ...about, downloadURL, crs: readCrs(item.crs) } : []
  })
}

/** Their paths by their ids, with which their names begin. */
async function importedFiles(folder: string): Promise<Map<string, string>> {
  const found = new Map<string, string>()
  for (const name of await readdir(folder).catch(() => [])) {
    const [, id] = /^([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})-/.exec(name) ?? []
    if (id) found.set(id, join(folder, name))
  }
  return found
}

function readBox(box: unknown) {
  const { minX, minY, maxX, maxY } = recordOf(box)
  return [minX, minY, maxX, maxY].every(Number.isFinite) ? { minX, minY, maxX, maxY } : undefined
}

/** What a catalogue tells of a survey, or a player has chosen for it. */
function readCrs(crs: unknown, source?: 'user'): ElevationSourceItem['crs'] {
  if (typeof crs === 'string') return readCrsText(crs)
  const { id, unit } = recordOf(crs)
  const { authority, code } = recordOf(id)
  if (!readCrsText(`${authority}:${code}`)) return undefined
  return { id: { authority: `${authority}`, code: `${code}` }, source, unit: textOf(unit) }
}

/**
 * Only a registered code, or PROJ's parameters with plain values. Any other text may name files and addresses that
 * the tools would open.
 */
function readCrsText(value: unknown): string | undefined {
  const text = textOf(value)?.trim() ?? ''
  const isPlain =
    /^((EPSG|ESRI|IGNF|OGC|urn:ogc:def:crs):[\w.:+-]+|(\+\w+(=[\w.,@-]+)?\s*)+)$/i.test(text)
  return isPlain ? text : undefined
}
