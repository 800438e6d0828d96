/** Shades a terrain from the heightmap that is stored of it. */
import { statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { download, dropDownload } from './downloads.js'
import { readCrs, transformPoints } from './elevation-files.js'
import { Refusal, say, trackSteps } from './messages.js'
import { runTool } from './tools.js'

export async function makeOverlays(payload, out) {
  const { coordinates, distance, tasksEnabled, hillshadeSource, sourceCrsProj4 } = payload
  const { overlays } = tasksEnabled
  const steps = trackSteps([
    ['validate', 'Validating terrain job payload', 1],
    ['metadata', 'Scanning source metadata and CRS', 1],
    ['crs', 'Resolving CRS details and bounds', 1],
    ['raster-from-raw', 'Rebuilding the inner raster from the course heightmap', 5],
    ['hillshade', 'Generating hillshade overlay', 5],
  ])
  steps.next()
  const warnings = []
  if (overlays.google || overlays.bing) {
    const warning = 'Satellite imagery comes from the server: this launcher fetches none itself'
    warnings.push(warning)
    say({ type: 'warning', warning })
  }
  if (!overlays.hillshade || !hillshadeSource) {
    throw new Refusal('There is no stored heightmap to shade')
  }
  steps.next()
  steps.next()
  const crs = sourceCrsProj4 && (await readCrs(sourceCrsProj4, steps.current))
  if (!crs) throw new Refusal('The projection of the stored heightmap is not known')
  const [[centerX, centerY]] = await transformPoints(
    [coordinates.center],
    'EPSG:4326',
    crs.definition,
    steps.current,
  )

  steps.next()
  const { rawHeightmapUrl, minMeters, maxMeters } = hillshadeSource
  const folder = process.env.TERRAIN_TILE_CACHE_DIR ?? out
  const onBytes = (received, size) => steps.at(size ? Math.floor((received / size) * 90) : 0)
  // It could lead to what only this machine can read.
  const raw = await download(rawHeightmapUrl, folder, onBytes, { redirect: 'error' })
  const samples = Math.round(Math.sqrt(statSync(raw).size / 2))
  if (samples < 2 || 2 * samples * samples !== statSync(raw).size) {
    dropDownload(raw)
    throw new Refusal('The stored heightmap is damaged')
  }
  // The outermost samples lie on the square's edge: each stands for the cell around it.
  const side = 1000 * distance
  const cell = side / (samples - 1)
  const described = join(out, 'heightmap.vrt')
  writeFileSync(
    described,
    `<VRTDataset rasterXSize="${samples}" rasterYSize="${samples}">
  <GeoTransform>${centerX - side / 2 - cell / 2}, ${cell}, 0, ${centerY + side / 2 + cell / 2}, 0, ${-cell}</GeoTransform>
  <VRTRasterBand dataType="UInt16" band="1" subClass="VRTRawRasterBand">
    <SourceFilename relativeToVRT="0">${raw.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</SourceFilename>
    <ByteOrder>LSB</ByteOrder>
  </VRTRasterBand>
</VRTDataset>`,
  )
  const heights = join(out, 'heights.tif')
  const range = ['0', '65535', String(minMeters), String(maxMeters)]
  await runTool(
    'gdal_translate',
    ['-ot', 'Float32', '-scale', ...range, '-a_srs', crs.definition, described, heights],
    { step: steps.current },
  )
  steps.at(100)

  steps.next()
  const shaded = join(out, 'shaded.tif')
  const hillshade = join(out, 'hillshade.png')
  await runTool('gdaldem', ['hillshade', heights, shaded, '-compute_edges', '-multidirectional'], {
    onPercent: percent => steps.at(Math.floor(percent * 0.8)),
    step: steps.current,
  })
  await runTool('gdal_translate', ['-q', '-of', 'PNG', shaded, hillshade], { step: steps.current })
  steps.at(100)
  return {
    outputDirectory: out,
    outputFiles: { hillshade },
    minMax: { inner: { minMeters, maxMeters } },
    outputCrs: sourceCrsProj4,
    warnings,
    cachedTiles: [raw],
  }
}
