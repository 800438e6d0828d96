/*
 * Fills one handler table with the operations of the whole host. Each family's function gets the
 * same table and the same host context, in the order of the list, and adds its own handlers.
 * Registration is synchronous and returns nothing, so families can share state only through these
 * two arguments or their own modules.
 */
import { registerAssets } from './assets/asset-operations'
import { registerDesktop } from './desktop/desktop-operations'
import { registerGame } from './game/game-operations'
import type { HandlerTable } from './handlers'
import type { HostContext } from './host-context'
import { packTileSetup, registerMapData } from './map-data/map-data-operations'
import { registerHostJobs } from './state/host-jobs'
import { registerSettings } from './state/settings-operations'
import { registerSync } from './sync/sync-operations'
import { registerTerrain } from './terrain/terrain-operations'
import { registerCourses } from './ue5/course-operations'
import { registerCustomAssets } from './ue5/custom-asset-operations'
import { registerEngine } from './ue5/engine-operations'
import { registerExports } from './ue5/export/export-operations'
import { registerMigration } from './ue5/migration-operations'
import { registerRecook } from './ue5/recook/recook-operations'
import { registerVersions } from './ue5/version-operations'

/** Every family of bridge operations; a new one is a row here. */
const families: ((handlers: HandlerTable, host: HostContext) => void)[] = [
  registerSettings,
  registerHostJobs,
  registerDesktop,
  registerEngine,
  registerCourses,
  registerVersions,
  registerExports,
  registerMigration,
  registerCustomAssets,
  registerRecook,
  registerAssets,
  registerTerrain,
  registerMapData,
  registerSync,
  registerGame,
]

export function registerOperations(handlers: HandlerTable, host: HostContext): void {
  // Nothing is caught here: if one family throws, those after it stay unregistered and
  // packTileSetup is not reached.
  for (const register of families) register(handlers, host)
  // This gets the host but not the table, so it is no row of the list; it runs once for each
  // registration, after all families.
  packTileSetup(host)
}
