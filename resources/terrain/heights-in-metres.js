/** Describes the rasters of a survey as heights in metres, however their files store them. */
import { writeFileSync } from 'node:fs'
import { metresPer } from './elevation-files.js'

/** Stands for "no height here" in all that is made. */
export const empty = -9999
/** From the deepest sea to the highest mountain, in metres. */
const [lowest, highest] = [-11_000, 9000]
/** Many files leave out what they mark empty cells with. */
const usualMarks = [-32768, -32767, -9999, -999]

/**
 * A table that leads from stored values to metres, with straight lines between its rows. What
 * can't be a height on earth becomes empty.
 */
export function heightTable({ scale, offset, unit }) {
  const inMetres = value => (value * scale + offset) * metresPer[unit]
  const stored = metres => (metres / metresPer[unit] - offset) / scale
  const [first, last] = [stored(lowest), stored(highest)].sort((a, b) => a - b)
  // Narrower than the steps in which files store heights.
  const near = 0.001
  return [
    [first - near, empty],
    [first, inMetres(first)],
    ...usualMarks
      .filter(mark => mark > first && mark < last)
      .flatMap(mark => [
        [mark - near, inMetres(mark - near)],
        [mark, empty],
        [mark + near, inMetres(mark + near)],
      ]),
    [last, inMetres(last)],
    [last + near, empty],
  ]
}

const inXml = text => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

export function describeHeights(raster, path) {
  const { geoTransform, size, type, block, definition } = raster
  const [width, height] = size
  const all = `xOff="0" yOff="0" xSize="${width}" ySize="${height}"`
  const rows = heightTable(raster).map(row => row.join(':'))
  // With the properties of its source, a file is opened only once its cells are wanted.
  writeFileSync(
    path,
    `<VRTDataset rasterXSize="${width}" rasterYSize="${height}">
  <SRS>${inXml(definition)}</SRS>
  <GeoTransform>${geoTransform.join(', ')}</GeoTransform>
  <VRTRasterBand dataType="Float32" band="1">
    <NoDataValue>${empty}</NoDataValue>
    <ComplexSource>
      <SourceFilename relativeToVRT="0">${inXml(raster.path)}</SourceFilename>
      <OpenOptions><OOI key="GEOREF_SOURCES">NONE</OOI></OpenOptions>
      <SourceBand>1</SourceBand>
      <SourceProperties RasterXSize="${width}" RasterYSize="${height}" DataType="${type}" BlockXSize="${block[0]}" BlockYSize="${block[1]}"/>
      <SrcRect ${all}/>
      <DstRect ${all}/>
      <UseMaskBand>true</UseMaskBand>
      <LUT>${rows.join(',')}</LUT>
    </ComplexSource>
  </VRTRasterBand>
</VRTDataset>
`,
  )
}
