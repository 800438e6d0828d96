/** Turns the ground points of LiDAR files into rasters of heights. */
import { join } from 'node:path'
import { hideFromTools } from './cloud-header.js'
import { boundsOf, metresPer, outline, readRaster, transformPoints } from './elevation-files.js'
import { empty } from './heights-in-metres.js'
import { UnreadableFile } from './messages.js'
import { cores, mapParallel, runTool, ToolFailure } from './tools.js'

// PDAL keeps a whole raster in memory, several values to a cell.
const cellsPerSide = 2048
const atOnce = Math.min(cores, 4)

const groundClass = 2

/**
 * Answers a function that says for a file where its ground points are: in itself or, where nobody
 * has marked them, in a new file that is made when it is first asked for.
 */
export function groundFinder(folder, step) {
  const found = new Map()
  return file => {
    if (!found.has(file)) {
      found.set(file, findGround(file, join(folder, `ground-${found.size}.las`), step))
    }
    return found.get(file)
  }
}

async function findGround(file, path, step) {
  await hideFromTools(file.path)
  if (await readsGround(file.path, step)) return readerOf(file)
  const { crs } = file
  // The ground is told from roofs by sizes in metres.
  const acrossIn = 1 / (crs.horizontalFactor ?? 111_320)
  const upIn = 1 / metresPer[file.unit]
  await runPipeline(
    [
      readerOf(file),
      { type: 'filters.assign', value: 'Classification=0' },
      { type: 'filters.outlier' },
      {
        type: 'filters.smrf',
        cell: acrossIn,
        window: 18 * acrossIn,
        threshold: 0.5 * upIn,
        slope: (0.15 * upIn) / acrossIn,
        scalar: 1.25 * acrossIn,
      },
      onlyGround,
      {
        type: 'writers.las',
        filename: path,
        minor_version: 4,
        dataformat_id: 6,
        // Otherwise it rounds to centimetres, or to hundredths of a degree.
        forward: 'scale,offset',
      },
    ],
    step,
  )
  return { type: 'readers.las', filename: path }
}

const readerOf = file => ({
  type: 'readers.las',
  filename: file.path,
  override_srs: file.definition,
})
const onlyGround = {
  type: 'filters.range',
  limits: `Classification[${groundClass}:${groundClass}]`,
}

const runPipeline = (stages, step) =>
  runTool('pdal', ['pipeline', '--stdin'], { input: JSON.stringify(stages), step })

/** Whether somebody has marked the ground among the points already. */
async function readsGround(path, step) {
  const told = await runTool(
    'pdal',
    ['info', '--stats', '--dimensions', 'Classification', '--enumerate', 'Classification', path],
    { step },
  )
  const { statistic } = JSON.parse(told).stats
  return [statistic]
    .flat()
    .flatMap(({ values, counts }) => values ?? counts ?? [])
    .some(value => Number.parseInt(value, 10) === groundClass)
}

/**
 * Answers rasters in the reference system of each file. `square` is the wanted ground
 * {`definition`, `bounds`}, `cellMetres` the size of a cell. `blame` makes a failure that names
 * its file.
 */
export async function rasterisePoints(files, square, cellMetres, options) {
  const { folder, groundOf, step, onDone, blame } = options
  const parts = []
  for (const [index, file] of files.entries()) {
    const { bounds: own, definition, crs } = file
    const wanted = boundsOf(
      await transformPoints(outline(square.bounds), square.definition, definition, step),
    )
    const cell = crs.isGeographic ? cellMetres / 111_320 : cellMetres / crs.horizontalFactor
    // All files share one grid, so that their rasters meet without a seam.
    const columns = [
      Math.floor(Math.max(own[0], wanted[0]) / cell),
      Math.floor(Math.min(own[2], wanted[2]) / cell) + 1,
    ]
    const rows = [
      Math.floor(Math.max(own[1], wanted[1]) / cell),
      Math.floor(Math.min(own[3], wanted[3]) / cell) + 1,
    ]
    for (let row = rows[0]; row < rows[1]; row += cellsPerSide) {
      for (let column = columns[0]; column < columns[1]; column += cellsPerSide) {
        const right = Math.min(columns[1], column + cellsPerSide)
        const top = Math.min(rows[1], row + cellsPerSide)
        const bounds = [column * cell, row * cell, right * cell, top * cell]
        const path = join(folder, `points-${cellMetres}-${index}-${row}-${column}.tif`)
        parts.push({ file, cell, bounds, path })
      }
    }
  }
  let done = 0
  return mapParallel(parts, atOnce, async ({ file, cell, bounds, path }) => {
    const [minX, minY, maxX, maxY] = bounds
    const writer = {
      type: 'writers.gdal',
      filename: path,
      gdaldriver: 'GTiff',
      data_type: 'float32',
      output_type: 'idw',
      resolution: cell,
      window_size: 3,
      nodata: empty,
      bounds: `([${minX},${maxX}],[${minY},${maxY}])`,
    }
    try {
      await runPipeline([await groundOf(file), onlyGround, writer], step)
    } catch (error) {
      const isUnreadable = error instanceof ToolFailure && !error.wasKilled
      throw isUnreadable ? blame(file, new UnreadableFile(error.message)) : error
    }
    const raster = await readRaster(path, step)
    onDone(++done / parts.length)
    const { definition, crs, unit } = file
    return { ...raster, path, definition, crs, unit }
  })
}
