/** Lets a launcher install its terrain tools from this server, out of what the system has. */
import { createHash } from 'node:crypto'
import packageManager from '../../terrain-tools/package-manager.sh?raw'
import pdal from '../../terrain-tools/pdal.py?raw'
import { Reply } from '../refusal'
import type { RouteGroup } from '../routing'

const program = Buffer.from(packageManager.replace('@PDAL@', () => pdal))
const digest = createHash('sha256').update(program).digest('hex')

export const terrainToolRoutes: RouteGroup = {
  everyone: {
    'GET /terrain-tools/micromamba-linux-64': () => new Reply(200, program),
  },
}

/** What a launcher is started with to use the server at this address. */
export const developmentEnvironment = (address: string) => ({
  TESKGOLF_API_URL: address,
  TESKGOLF_IMAGERY_URL: address,
  GAME_FEED_URL: `${address}/feed`,
  TERRAIN_GLO30_ROOT: `${address}/api/files/world-heights`,
  // Elsewhere the published tools are installed.
  ...(process.platform === 'linux' && {
    TESKGOLF_PACKAGE_MANAGER_URL: `${address}/terrain-tools#${digest}`,
  }),
})
