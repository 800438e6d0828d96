/** What an elevation file is: its reference system, the unit of its heights, where it lies. */
import { statfs } from 'node:fs/promises'
import { dirname, extname } from 'node:path'
import { readCloudHeader } from './cloud-header.js'
import { geoTiffOf, readGeoTags, textOf } from './geo-tags.js'
import { damaged, Refusal, UnreadableFile } from './messages.js'
import { runPython, runTool, ToolFailure } from './tools.js'

const isPointCloud = path => /\.(las|laz)$/i.test(path)

/** As the launcher names the units of heights. */
const unitOf = factor => {
  if (!factor || Math.abs(factor - 1) < 1e-9) return 'metres'
  if (Math.abs(factor - 0.3048) < 1e-8) return 'feet'
  if (Math.abs(factor - 1200 / 3937) < 1e-8) return 'us-survey-feet'
  throw new Refusal(`Heights in units of ${factor} m can't be read`)
}

export const metresPer = {
  metres: 1,
  decimetres: 0.1,
  centimetres: 0.01,
  millimetres: 0.001,
  feet: 0.3048,
  'us-survey-feet': 1200 / 3937,
}

/** The name of a unit as files and searches write it. */
export function unitNamed(name) {
  if (/foot|feet|ft/i.test(name)) return /survey|us/i.test(name) ? 'us-survey-feet' : 'feet'
  const [, part] = /^(d|c|m)(?:m$|eci|enti|illi)/i.exec(name) ?? []
  return { d: 'decimetres', c: 'centimetres', m: 'millimetres' }[part?.toLowerCase()] ?? 'metres'
}

const factorOf = crs => {
  const unit = crs?.coordinate_system?.axis?.at(-1)?.unit
  return typeof unit === 'object' ? unit.conversion_factor : unit === 'metre' ? 1 : undefined
}

/** Many files tell with a system, or with each part of one, how it leads to other datums. */
const withoutShift = crs => (crs.type === 'BoundCRS' ? crs.source_crs : crs)

/** Whether a part of a system names a file, which could be any of this player's, or steps that read one. */
const readsFiles = part =>
  part !== null &&
  typeof part === 'object' &&
  (typeof part.value === 'string' ||
    /PROJ[ -]/i.test(part.name) ||
    Object.values(part).some(readsFiles))

function withoutFiles(crs) {
  if (crs.type === 'CompoundCRS') return { ...crs, components: crs.components.map(withoutFiles) }
  return readsFiles(crs) ? withoutShift(crs) : crs
}

/**
 * What of a reference system says where its coordinates lie. The tools would take its remarks for another description
 * of it, and open the files that those name.
 */
const measures = `type name components source_crs target_crs transformation base_crs
  datum datum_ensemble members accuracy frame_reference_epoch prime_meridian longitude
  ellipsoid semi_major_axis semi_minor_axis inverse_flattening radius
  conversion method parameters value unit conversion_factor
  coordinate_system subtype axis abbreviation direction meridian
  id authority code`.split(/\s+/)

/** An id that is no number in a register would be looked up like any text, also as the path of a file. */
const isRegistered = ({ authority, code }) =>
  ['EPSG', 'ESRI'].includes(authority) && Number.isInteger(code)

const knownCrs = new Map()
/**
 * The parts of a reference system: where on the ground, and which heights. Its `definition` is what other tools get:
 * they would take much else for a file or an address to open.
 */
export function readCrs(text, step) {
  // The files of a survey share one.
  if (!knownCrs.has(text)) knownCrs.set(text, askForCrs(text, step))
  return knownCrs.get(text)
}

async function askForCrs(text, step) {
  // PROJ carries out steps that a text names, and opens their files. No registered system has a slash there.
  if (/=.*[/\\]/s.test(text)) return undefined
  // On its way to a program, Windows makes slashes and quotes of many other characters.
  const plain = text.replace(/[^\t\n\r -~]/g, '_')
  const asked = plain.startsWith('+') ? `${plain} +type=crs` : plain
  // GDAL's own program for this would take other texts for files, too.
  const told = await runTool('projinfo', ['-q', '-o', 'PROJJSON', asked], { step }).catch(error => {
    if (error instanceof ToolFailure) return ''
    throw error
  })
  if (!told.trim()) return undefined
  const readIds = (key, value) => (key === 'id' && !isRegistered(value) ? undefined : value)
  const known = withoutFiles(JSON.parse(told, readIds))
  if (!/CRS$/.test(known.type) || readsFiles(known)) return undefined
  const crs = withoutShift(known)
  const parts = crs.type === 'CompoundCRS' ? crs.components : [crs]
  const [horizontal, vertical] = parts.map(withoutShift)
  const isGeographic = /^Geographic/.test(horizontal.type)
  return {
    definition: JSON.stringify(known, measures),
    id: horizontal.id && { authority: horizontal.id.authority, code: horizontal.id.code },
    name: horizontal.name,
    isGeographic,
    /** Metres per unit of its coordinates; none for degrees. */
    horizontalFactor: isGeographic ? undefined : (factorOf(horizontal) ?? 1),
    verticalName: vertical?.name,
    verticalFactor: vertical && factorOf(vertical),
  }
}

/** A reference system that somebody chose for the file, as a tool takes it. */
const chosenCrs = crs =>
  typeof crs === 'string' ? crs : crs?.id && `${crs.id.authority}:${crs.id.code}`

/**
 * Answers the file's own facts. `chosen` is the record of a survey's listing or of the
 * player; it counts where the file says nothing, or where the player has set it.
 */
export async function readElevationFile(path, chosen, step) {
  const read = isPointCloud(path) ? readPointCloud : readRaster
  const file = await read(path, step).catch(error => {
    throw error.code === 'ENOENT' ? new UnreadableFile('It is not on this machine') : error
  })
  const isSet = chosen?.source === 'user'
  const given = chosenCrs(chosen)
  const text = given && (isSet || !file.crsText) ? given : file.crsText
  const crs = text && (await readCrs(text, step))
  const own = file.crsText ? await readCrs(file.crsText, step) : crs
  return { ...file, path, definition: crs?.definition, crs, unit: heightUnit() }

  function heightUnit() {
    if (file.unitName) return unitNamed(file.unitName)
    if (own?.verticalFactor) return unitOf(own.verticalFactor)
    // A chosen system names the unit of its coordinates. Without a word, heights are measured alike.
    return isSet && chosen.unit
      ? unitNamed(chosen.unit)
      : unitOf(crs?.verticalFactor ?? crs?.horizontalFactor)
  }
}

/**
 * The text of a file's reference system, as WKT or a registered code. One that only says "somewhere" is none: the
 * player can name the right one.
 */
const placed = text =>
  /^\s*(?!ENGCRS|ENGINEERINGCRS|LOCAL_CS)\w+(\[|:\w+$)/i.test(text) ? text : undefined

const otherFormats = new Map([
  ['.img', 'HFA'],
  ['.asc', 'AAIGrid'],
])

/** Answers where the file can be read: other rasters of catalogues are first copied to `copy`. */
export async function asGeoTiff(path, copy, step) {
  const format = otherFormats.get(extname(path).toLowerCase())
  if (!format) return path
  const { bytes } = JSON.parse(await requireAlone(format, path, step))
  const { bavail, bsize } = await statfs(dirname(copy))
  const [needed, free] = [bytes, bavail * bsize].map(size => Math.ceil(size / 1e9))
  if (needed > free) {
    throw new Refusal(`Unpacked it takes ${needed} GB, and the disk has only ${free} GB left`)
  }
  // The copy is packed, too: a small file can hold as much as a disk.
  const packed = ['-co', 'COMPRESS=LZW', '-co', 'BIGTIFF=IF_SAFER']
  await readAs(format, 'gdal_translate', ['-q', ...packed, path, copy], step)
  return copy
}

/** Only the one format is tried: others are descriptions that send GDAL to more files and addresses. */
const readAs = (format, tool, args, step) =>
  unlessUnreadable(format, runTool(tool, ['-if', format, ...args], { step }))

/** Before any tool reads a file from outside: even those formats may name others. */
const requireAlone = (format, path, step) =>
  unlessUnreadable(format, runPython('stands_alone.py', [format, path], { step }))

const unlessUnreadable = (format, run) =>
  run.catch(error => {
    if (!(error instanceof ToolFailure) || error.wasKilled) throw error
    const name = format === 'GTiff' ? 'a GeoTIFF' : 'elevation data'
    throw new UnreadableFile(`It can't be read as ${name}`)
  })

export async function readRaster(path, step) {
  const tags = await readGeoTags(path)
  const cells = JSON.parse(await requireAlone('GTiff', path, step))
  const { geoTransform, crsText, unitName } = await readPlace(tags, [], step)
  if (!geoTransform) throw new Refusal('It holds no heights that lie anywhere on a map')
  const { size, type, colour, unit, block, scale, offset } = cells
  if (type === 'Byte' || ['Red', 'Palette'].includes(colour)) {
    throw new Refusal('It is a picture, not elevation data')
  }
  const [width, height] = size
  const [x, alongX, downX, y, alongY, downY] = geoTransform
  const corners = [
    [0, 0],
    [width, 0],
    [0, height],
    [width, height],
  ].map(([column, row]) => [x + column * alongX + row * downX, y + column * alongY + row * downY])
  return {
    isPointCloud: false,
    crsText,
    unitName: unit || unitName,
    bounds: boundsOf(corners),
    geoTransform,
    size,
    type,
    block,
    scale: scale ?? 1,
    offset: offset ?? 0,
  }
}

/** Reads every cell of a raster, which takes seconds for a large one. */
export async function checkCells(path, step) {
  const args = ['-json', '-nomd', '-checksum', '-oo', 'GEOREF_SOURCES=NONE', path]
  const { bands } = JSON.parse(await readAs('GTiff', 'gdalinfo', args, step))
  if (!(bands[0].checksum >= 0)) throw new UnreadableFile(damaged)
}

async function readPointCloud(path, step) {
  const { bounds, wkt, geoTags } = await readCloudHeader(path)
  const withHeights = ['--config', 'GTIFF_REPORT_COMPD_CS', 'YES']
  const crsText = placed(wkt) ?? (await readPlace(geoTags, withHeights, step)).crsText
  return { isPointCloud: true, crsText, unitName: undefined, bounds }
}

/** What a file's `geoTags` say of its place, and of the unit of its heights. */
async function readPlace(geoTags, options, step) {
  const input = geoTiffOf(geoTags)
  if (!input) return {}
  const args = ['-if', 'GTiff', '-json', ...options, '/vsistdin/']
  const described = await unlessUnreadable('LAS', runTool('gdalinfo', args, { step, input }))
  const { geoTransform, coordinateSystem, bands } = JSON.parse(described)
  const crsText = placed(coordinateSystem?.wkt) ?? placed(textOf(geoTags))
  return { geoTransform, crsText, unitName: bands[0].unit }
}

export const boundsOf = points => [
  Math.min(...points.map(([x]) => x)),
  Math.min(...points.map(([, y]) => y)),
  Math.max(...points.map(([x]) => x)),
  Math.max(...points.map(([, y]) => y)),
]

/** Corners and the middles of the sides: sides bend from one system to another. */
export function outline(/** @type {number[]} */ [minX, minY, maxX, maxY]) {
  const [midX, midY] = [(minX + maxX) / 2, (minY + maxY) / 2]
  return [
    [minX, minY],
    [midX, minY],
    [maxX, minY],
    [maxX, midY],
    [maxX, maxY],
    [midX, maxY],
    [minX, maxY],
    [minX, midY],
    [minX, minY],
  ]
}

/** Points of one reference system in another one; longitude comes first. */
export async function transformPoints(points, from, to, step) {
  const printed = await runTool('gdaltransform', ['-s_srs', from, '-t_srs', to, '-output_xy'], {
    input: points.map(([x, y]) => `${x} ${y}\n`).join(''),
    step,
  })
  const moved = printed
    .trim()
    .split(/\r?\n/)
    .map(line => line.trim().split(/\s+/).map(Number))
  if (moved.length !== points.length || moved.some(([x, y]) => !Number.isFinite(x + y))) {
    throw new Refusal("Its place can't be read in its reference system")
  }
  return moved
}
