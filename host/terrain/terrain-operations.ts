import { rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { resolveInside } from '../files/resolve-inside'
import type { HandlerTable } from '../handlers'
import type { HostContext } from '../host-context'

export function registerTerrain(
  handlers: HandlerTable,
  { jobs, userDataFolder }: HostContext,
): void {
  handlers.handle('cancelTerrain', () => jobs.cancel('terrainJob'))
  handlers.handle('deleteTerrainSource', async (_caller, path) => {
    if (typeof path !== 'string' || path === '') return
    const file = resolveInside(join(userDataFolder, 'terrain-cache'), resolve(path))
    if (file) await rm(file, { force: true }).catch(() => {})
  })
}
