import type {
  ElevationSourceItem,
  ImportedTerrainFile,
  TerrainScanProgress,
} from '../../../bridge/types/terrain'
import type { Ring } from '../../../server/types/place'
import { getBridge } from '../../frame/bridge'
import { runHostJob } from '../../frame/host-job'

export type ScanProgress = { id: string; label: string; percent: number; stepPercent: number }

/** Lets the player choose elevation files; of a closed dialog there are none. */
export async function importElevationFiles(
  courseId: string,
  { onScanProgress }: { onScanProgress?: (progress: ScanProgress) => void } = {},
): Promise<ElevationSourceItem[]> {
  if (!courseId) throw new Error('courseId is required to import terrain files')
  const bridge = getBridge()
  if (!bridge) throw new Error('Terrain import is only available in the desktop app.')
  const { canceled, files } = await runHostJob({
    start: () => bridge.importTerrainSources(courseId),
    listen: bridge.onTerrainScanProgress,
    onProgress:
      onScanProgress &&
      (({ stepId, stepLabel, overallPercent, stepPercent }: TerrainScanProgress) =>
        onScanProgress({ id: stepId, label: stepLabel, percent: overallPercent, stepPercent })),
  })
  return canceled ? [] : files.map(importedItem)
}

function formatOf(fileName: string): string {
  if (/\.(tiff?|geotiff)$/i.test(fileName)) return 'GeoTIFF'
  return /\.laz$/i.test(fileName) ? 'LAZ' : 'LAS'
}

function importedItem(file: ImportedTerrainFile): ElevationSourceItem {
  const { fileId, fileName, filePath, edition, crs, wgs84Bounds, boundary, error } = file
  const box = wgs84Bounds && {
    coordinates: [wgs84Bounds.minX, wgs84Bounds.minY, wgs84Bounds.maxX, wgs84Bounds.maxY],
  }
  return {
    _importFileId: fileId,
    // Terrain that was built is found again by the ids of its files.
    _id: `${fileName} ${edition}`,
    _file: filePath,
    title: fileName,
    name: fileName,
    source: 'local',
    format: formatOf(fileName),
    _pending: false,
    crs,
    boundingBox: wgs84Bounds,
    bbox: { boundary, ...box },
    ...(error && { error }),
  }
}

type OutlinedItem = {
  bbox?: { boundary?: { geometry?: { coordinates?: Ring[] } } | null } | null
  boundingBox?: ImportedTerrainFile['wgs84Bounds']
}

/** The ground that a dataset covers, as a closed ring. */
export function datasetOutline(item: ElevationSourceItem): Ring | null {
  const { bbox, boundingBox: box } = item as OutlinedItem
  const ring = bbox?.boundary?.geometry?.coordinates?.[0]
  if (ring?.length && isRing(ring)) return ring
  if (!box) return null
  const around: Ring = [
    [box.minX, box.maxY],
    [box.maxX, box.maxY],
    [box.maxX, box.minY],
    [box.minX, box.minY],
    [box.minX, box.maxY],
  ]
  return isRing(around) ? around : null
}

/** Other players may have listed anything. Places of catalogues may have a height, too. */
const isRing = (ring: unknown) =>
  Array.isArray(ring) &&
  ring.every(place => Number.isFinite(place?.[0]) && Number.isFinite(place?.[1]))
