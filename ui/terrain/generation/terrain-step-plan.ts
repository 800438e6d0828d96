/** The steps that a terrain job is expected to take, so that its progress can be shown whole. */
import type { TerrainJobPayload } from '../../../bridge/types/terrain'
import type { JobStep } from '../../kit/job-progress'

/** `base` is the name the host has for the step. */
export type TerrainStep = JobStep & { base: string }

/**
 * Each key is a condition worked out from the payload; a row that names one is planned when it
 * holds.
 */
type Wanted = Record<'outer' | 'shading' | 'imagery' | 'outerImagery', boolean>
/**
 * Without `onlyWith` a row stays in its plan whatever the payload says. `base` falls back to the
 * id, and several rows may share one, as 'fill-inner' and 'fill-outer' do with 'fill-nodata'.
 */
type Row = [id: string, label: string, onlyWith?: keyof Wanted, base?: string]

/**
 * The order carries meaning, because the tracker searches forward from its current step. The first
 * report of 'fill-nodata' lands on the inner row, and the outer row is reached once that one is
 * completed.
 */
const terrainRows: Row[] = [
  ['tile-plan', 'Planning the tiles the world lacks'],
  ['validate', 'Validating terrain job payload'],
  ['metadata', 'Scanning source metadata and CRS'],
  ['crs', 'Resolving CRS details and bounds'],
  ['download', 'Downloading source files'],
  ['stream-raster', 'Rasterizing ground points straight from the point clouds'],
  ['fill-inner', 'Interpolating inner GeoTIFF gaps', undefined, 'fill-nodata'],
  ['fill-outer', 'Interpolating outer GeoTIFF gaps', 'outer', 'fill-nodata'],
  ['tile-cut-inner', 'Cutting the inner tiles'],
  ['tile-cut-outer', 'Cutting the outer tiles', 'outer'],
  ['tile-cut-global', 'Cutting the coarse ground beneath'],
  ['tile-upload', 'Uploading the tiles'],
  ['tile-finish', 'Making the manifests'],
]

/**
 * '__upload' must stay as it is: the tracker uses that base for the uploading phase, and would add
 * a second upload step if no row had it.
 */
const overlayRows: Row[] = [
  ['validate', 'Validating terrain job payload'],
  ['metadata', 'Scanning source metadata and CRS'],
  ['crs', 'Resolving CRS details and bounds'],
  ['raster-from-raw', 'Rebuilding the inner raster from the course heightmap', 'shading'],
  ['hillshade', 'Generating hillshade overlay', 'shading'],
  ['satellite-inner', 'Downloading inner satellite overlays', 'imagery', 'satellite'],
  ['satellite-outer', 'Downloading outer satellite overlays', 'outerImagery'],
  ['upload', 'Uploading terrain outputs', undefined, '__upload'],
  ['record', 'Recording on course', undefined, '__record'],
]

export function terrainStepPlan(payload: TerrainJobPayload): TerrainStep[] {
  const { tasksEnabled, distance, outerDistance, coordinates, hillshadeSource } = payload
  const overlays = tasksEnabled?.overlays ?? {}
  // Equal distances give no outer ring: 2000 and 2000 fail the test, 2000 and 4000 pass if there
  // is at least one outer coordinate.
  const outer =
    typeof distance === 'number' &&
    typeof outerDistance === 'number' &&
    outerDistance > distance &&
    !!coordinates?.outer?.length
  const imagery = !!(overlays.google || overlays.bing)
  // `overlays.outer` counts as wanted unless it is exactly false, so leaving it out keeps the
  // outer imagery.
  const wanted: Wanted = {
    outer,
    imagery,
    shading: !!overlays.hillshade && !!hillshadeSource,
    outerImagery: outer && imagery && overlays.outer !== false,
  }
  // Anything but a literal true, a missing `tasksEnabled` included, gives the overlay rows.
  return (tasksEnabled?.terrain === true ? terrainRows : overlayRows)
    .filter(([, , onlyWith]) => !onlyWith || wanted[onlyWith])
    .map(([id, label, , base = id]) => ({ id, base, label, percent: 0, status: 'pending' }))
}
