import { join } from 'node:path'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'
import { createOsmMap } from './osm-map'
import { createPackRangeReader, type TileReader } from './pack-range-reader'
import { createPackTileDiskCache, sweepPackTileCache } from './pack-tile-disk-cache'
import { servePackTileRequest } from './serve-pack-tile'

export function registerMapData(handlers: HandlerTable, { identity }: HostContext): void {
  const osmMap = createOsmMap({
    apiBase: process.env.TESKGOLF_OSM_API || 'https://api.openstreetmap.org/api/0.6',
    userAgent: `TeskGolf-Desktop/${identity.version} (+https://teskgolf.example)`,
  })
  handlers.handle('osmMap', (_caller, box, options) => osmMap(box, options ?? {}))
}

/** Serves the tiles of imagery and terrain packs; comes last, once every operation stands. */
export function packTileSetup(
  { shell, userDataFolder }: Pick<HostContext, 'shell' | 'userDataFolder'>,
  given?: TileReader,
): void {
  const folder = join(userDataFolder, 'pack-tiles')
  const read = given ?? createPackTileDiskCache(createPackRangeReader(), folder)
  shell.handleScheme('pack-tile', request => servePackTileRequest(request, read))
  if (given) return
  sweepPackTileCache(folder).then(removed => {
    if (removed > 0) {
      console.log(`[startup] swept ${removed} pack tile(s) unused for 60 days`)
    }
  })
}
