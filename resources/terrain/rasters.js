/** From survey files of any kind to one raster of heights per square of ground. */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { download, dropDownload } from './downloads.js'
import {
  asGeoTiff,
  boundsOf,
  checkCells,
  outline,
  readElevationFile,
  transformPoints,
} from './elevation-files.js'
import { describeHeights, empty } from './heights-in-metres.js'
import { Refusal, trackSteps, UnreadableFile } from './messages.js'
import { groundFinder, rasterisePoints } from './point-clouds.js'
import { cores, mapParallel, runPython, runTool, ToolFailure } from './tools.js'

// Tiles that only touch the square are cut too: the finest are 93 m wide, the next twice that.
const margins = { inner: 100, outer: 200 }
const fillMetres = 50

const uncovered = 'None of the elevation files covers this canvas'

export const utmOf = ([lon, lat]) => {
  const zone = Math.min(60, Math.floor((lon + 180) / 6) + 1)
  return `EPSG:${(lat >= 0 ? 32600 : 32700) + zone}`
}

/** In longitude and latitude, with the margin around. */
export function squareBounds([lon, lat], sideMetres) {
  const north = sideMetres / 2 / 111_320
  const east = north / Math.max(Math.cos((lat * Math.PI) / 180), 0.05)
  return [lon - east, lat - north, lon + east, lat + north]
}

const nameOf = item => item.title || item._file || item.downloadURL

/** Names the survey file in a failure; a download that can't be read is not kept. */
function blame({ item, path }, error) {
  if (error instanceof UnreadableFile && !item._file) dropDownload(path)
  return error instanceof Refusal || error instanceof ToolFailure
    ? new Refusal(`${nameOf(item)}: ${error.message}`)
    : error
}

/** Names the raster that nobody can read to its end, if there is one. */
async function findDamage(files, step) {
  for (const file of files.filter(({ isPointCloud }) => !isPointCloud)) {
    await checkCells(file.path, step).catch(error => {
      throw blame(file, error)
    })
  }
}

export async function makeRasters(payload, out) {
  const { coordinates, distance, outerDistance, dataSource, resolution } = payload
  const hasOuter = outerDistance > distance
  const steps = trackSteps([
    ['validate', 'Validating terrain job payload', 1],
    ['metadata', 'Scanning source metadata and CRS', 3],
    ['crs', 'Resolving CRS details and bounds', 1],
    ['download', 'Downloading source files', 40],
    ['stream-raster', 'Rasterizing ground points straight from the point clouds', 40],
    ['fill-nodata', 'Interpolating inner GeoTIFF gaps', 8],
    ...(hasOuter ? [['fill-nodata', 'Interpolating outer GeoTIFF gaps', 7]] : []),
  ])
  steps.next()
  const { items } = dataSource
  if (items.length === 0) throw new Refusal('The terrain job names no elevation files')

  steps.next()
  const utm = utmOf(coordinates.center)
  const areas = []
  for (const [name, side, cell] of [
    ['inner', distance, resolution?.inner ?? 0.5],
    ...(hasOuter ? [['outer', outerDistance, resolution?.outer ?? 1]] : []),
  ]) {
    // Without an outer raster, the wider tiles are cut from this one too.
    const margin = margins[hasOuter ? name : 'outer']
    const wgs84 = squareBounds(coordinates.center, 1000 * side + 2 * margin)
    const moved = boundsOf(await transformPoints(outline(wgs84), 'EPSG:4326', utm, steps.current))
    const snapped = moved.map((value, index) =>
      index < 2 ? Math.floor(value / cell) * cell : Math.ceil(value / cell) * cell,
    )
    areas.push({ name, cell, wgs84, definition: utm, bounds: snapped })
  }
  const ground = areas.at(-1).wgs84
  const near = items.filter(item => !liesElsewhere(item, ground))
  if (near.length === 0) throw new Refusal(uncovered)

  steps.next()
  steps.next()
  const paths = await fetchFiles(near, steps)
  const files = await mapParallel(near, Math.min(4, cores), async (item, index) => {
    const path = paths[index]
    const file = await asGeoTiff(path, join(out, `copy-${index}.tif`), steps.current)
      .then(readable => readElevationFile(readable, item.crs, steps.current))
      .catch(error => {
        throw blame({ item, path }, error)
      })
    if (file.crs) return { ...file, item }
    throw new Refusal(
      `${nameOf(item)} doesn't say which coordinate reference system it is in: choose it with Set CRS, then build again`,
    )
  })

  steps.next()
  const made = []
  const groundOf = groundFinder(out, steps.current)
  for (const [index, area] of areas.entries()) {
    const share = 100 / areas.length
    const at = part => steps.at(Math.round(share * (index + part)), `${area.name} square`)
    const clouds = files.filter(file => file.isPointCloud)
    const half = clouds.length > 0 ? 0.5 : 0
    const fromClouds = await rasterisePoints(clouds, area, area.cell, {
      folder: out,
      groundOf,
      step: steps.current,
      onDone: part => at(part * half),
      blame,
    })
    const rasters = [...files.filter(file => !file.isPointCloud), ...fromClouds]
    if (rasters.length === 0) throw new Refusal(uncovered)
    const path = join(out, `${area.name}.tif`)
    const sources = await joinRasters(rasters, join(out, area.name), steps.current)
    const onPart = part => at(half + part * (1 - half))
    await warp(sources, area, path, onPart, steps.current).catch(async error => {
      if (error instanceof ToolFailure && !error.wasKilled) await findDamage(files, steps.current)
      throw error
    })
    for (const { path } of fromClouds) rmSync(path)
    made.push({ ...area, path })
  }
  steps.at(100)

  const minMax = {}
  for (const area of made) {
    steps.next()
    minMax[area.name] = await fillGaps(area, steps)
    steps.at(100)
  }
  const vertical = files.find(file => file.crs.verticalName)?.crs.verticalName
  return {
    outputDirectory: out,
    outputFiles: {},
    minMax,
    outputCrs: utm,
    cachedTiles: paths.filter((_, index) => !near[index]._file),
    demFiles: {
      ...Object.fromEntries(made.map(({ name, path }) => [name, path])),
      unit: 'metres',
    },
    ...(vertical && { datum: { name: vertical } }),
  }
}

function liesElsewhere({ boundingBox }, [minX, minY, maxX, maxY]) {
  if (!boundingBox) return false
  const box = boundingBox
  // Beyond the date line the world goes on at its other side.
  const isBeside = [-360, 0, 360].every(turn => box.maxX + turn < minX || box.minX + turn > maxX)
  return isBeside || box.maxY < minY || box.minY > maxY
}

async function fetchFiles(items, steps) {
  const parts = items.map(() => 0)
  const remote = items.filter(item => !item._file).length
  let done = 0
  const tell = () => {
    const sum = parts.reduce((total, part) => total + part, 0)
    steps.at(Math.floor((sum / items.length) * 100), remote ? `${done} of ${remote} files` : '')
  }
  let toldAt = 0
  const folder = process.env.TERRAIN_TILE_CACHE_DIR ?? process.env.TERRAIN_TMP_ROOT
  const paths = await mapParallel(items, 4, async (item, index) => {
    if (!item._file) {
      const path = await download(item.downloadURL, folder, (received, size) => {
        parts[index] = size ? received / size : 0
        if (Date.now() - toldAt < 250) return
        toldAt = Date.now()
        tell()
      })
      parts[index] = 1
      done++
      tell()
      return path
    }
    parts[index] = 1
    return item._file
  })
  steps.at(100)
  return paths
}

/**
 * Files whose cells lie on one grid become one source, so that the ground has no seams. Any other
 * is a source of its own: moved to a foreign grid, it would lose its detail. Finer ones lie on top.
 */
async function joinRasters(rasters, prefix, step) {
  const groups = new Map()
  for (const [index, raster] of rasters.entries()) {
    const path = `${prefix}-${index}.vrt`
    describeHeights(raster, path)
    const key = gridOf(raster) ?? path
    const { paths = [] } = groups.get(key) ?? {}
    groups.set(key, { cell: cellMetresOf(raster), paths: [...paths, path] })
  }
  const sources = []
  for (const [index, { cell, paths }] of [...groups.values()].entries()) {
    if (paths.length === 1) {
      sources.push({ path: paths[0], cell })
      continue
    }
    const list = `${prefix}-joined-${index}.txt`
    const path = `${prefix}-joined-${index}.vrt`
    writeFileSync(list, paths.map(each => `${each}\n`).join(''))
    await runTool('gdalbuildvrt', ['-q', '-input_file_list', list, path], { step })
    sources.push({ path, cell })
  }
  return sources.sort((a, b) => b.cell - a.cell)
}

const cellMetresOf = ({ geoTransform, crs }) =>
  Math.hypot(geoTransform[1], geoTransform[4]) * (crs.horizontalFactor ?? 111_320)

/** Names the grid of a raster whose rows run from west to east and from north to south. */
function gridOf({ definition, geoTransform, crs }) {
  const [west, width, turnX, north, turnY, height] = geoTransform
  if (turnX !== 0 || turnY !== 0 || width < 0 || height > 0) return undefined
  /** Where the corner lies between the grid's lines, in hundredths of a cell. */
  const shift = cells => Math.round((cells - Math.floor(cells)) * 100) % 100
  const cell = [width, height].map(side => side.toPrecision(6))
  // Joined over the date line, two files would span the world.
  const isBeyondDateLine = crs.isGeographic && west < -179
  const corner = [shift(west / width), shift(north / height), isBeyondDateLine]
  return [definition, ...cell, ...corner].join('\n')
}

async function warp(sources, { definition, bounds, cell }, path, onPart, step) {
  const finest = Math.min(...sources.map(source => source.cell))
  await runTool(
    'gdalwarp',
    [
      ...['-t_srs', definition, '-te', ...bounds.map(String), '-tr', String(cell), String(cell)],
      // Between the cells of a coarser survey the ground is rounded, not folded.
      ...['-r', finest > cell * 1.01 ? 'cubic' : 'bilinear'],
      // In cells: a slope turns every shift sideways into a wrong height.
      ...['-et', '0.01', '-ot', 'Float32', '-dstnodata', String(empty)],
      // The heights are in metres already, whatever unit the reference system names.
      '-novshift',
      ...['-multi', '-wo', `NUM_THREADS=${cores}`, '-wm', '200'],
      ...['-co', 'TILED=YES', '-co', 'BIGTIFF=IF_SAFER', '-overwrite'],
      ...sources.map(source => source.path),
      path,
    ],
    { onPercent: percent => onPart(percent / 100), step },
  )
}

/** Fills what a survey leaves open under roofs and trees; answers the range of heights. */
async function fillGaps({ path, cell }, steps) {
  const found = await statisticsOf(path, steps.current)
  if (!found) throw new Refusal(uncovered)
  if (found.validPercent < 100) {
    const distance = String(Math.round(fillMetres / cell))
    await runPython('fill_gaps.py', [path, distance], {
      onPercent: percent => steps.at(percent),
      step: steps.current,
    })
  }
  return { minMeters: found.minimum, maxMeters: found.maximum }
}

async function statisticsOf(path, step) {
  const { bands } = JSON.parse(await runTool('gdalinfo', ['-json', '-stats', path], { step }))
  const { metadata } = bands[0]
  const told = metadata?.['']
  if (told?.STATISTICS_MINIMUM === undefined) return undefined
  return {
    minimum: Number(told.STATISTICS_MINIMUM),
    maximum: Number(told.STATISTICS_MAXIMUM),
    validPercent: Number(told.STATISTICS_VALID_PERCENT ?? 100),
  }
}
