/** Turns the ground points of LiDAR files into rasters of heights. */
import { join } from 'node:path'
import { boundsOf, outline, transformPoints } from './elevation-files.js'
import { cores, mapParallel, runTool } from './tools.js'

// PDAL keeps a whole raster in memory, several values to a cell.
const cellsPerSide = 2048
const atOnce = Math.min(cores, 4)

/**
 * Answers rasters in the reference system of each file. `square` is the wanted ground
 * {`definition`, `bounds`}, `cellMetres` the size of a cell.
 */
export async function rasterisePoints(files, square, cellMetres, folder, step, onDone) {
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
  const classified = new Map()
  let done = 0
  const hasGround = file => {
    if (!classified.has(file.path)) classified.set(file.path, readsGround(file.path, step))
    return classified.get(file.path)
  }
  await mapParallel(parts, atOnce, async ({ file, cell, bounds, path }) => {
    const pipeline = groundPipeline(file, await hasGround(file), cell, bounds, path)
    await runTool('pdal', ['pipeline', '--stdin'], { input: JSON.stringify(pipeline), step })
    onDone(++done / parts.length)
  })
  return parts.map(({ file, cell, path }) => ({
    ...file,
    path,
    cellSize: cell,
    isPointCloud: false,
    layout: 'Float32 -9999',
  }))
}

const groundClass = 2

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

export function groundPipeline(file, isClassified, cell, bounds, path) {
  const [minX, minY, maxX, maxY] = bounds
  const findGround = [
    { type: 'filters.assign', value: 'Classification=0' },
    { type: 'filters.outlier' },
    { type: 'filters.smrf' },
  ]
  return [
    {
      type: 'readers.las',
      filename: file.path,
      ...(file.overridden && { override_srs: file.definition }),
    },
    ...(isClassified ? [] : findGround),
    { type: 'filters.range', limits: 'Classification[2:2]' },
    {
      type: 'writers.gdal',
      filename: path,
      gdaldriver: 'GTiff',
      data_type: 'float32',
      output_type: 'idw',
      resolution: cell,
      window_size: 3,
      nodata: -9999,
      bounds: `([${minX},${maxX}],[${minY},${maxY}])`,
    },
  ]
}
