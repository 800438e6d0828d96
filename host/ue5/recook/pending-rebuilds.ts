/** Rebuilt courses that wait for somebody to review them; remembered between starts. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecookMethod } from '../../../bridge/types/ue5'
import { writeFileAtomically } from '../../files/atomic-write'
import type { HostContext } from '../../host-context'
import { isPluginName } from '../course-plugin-name'
import { removePlugin } from '../course-plugins'
import { withPluginUnfinished } from '../unfinished-plugins'

export interface PendingRebuild {
  courseId: string
  courseTitle: string
  /** The prepared plugin in the configured project. */
  plugin: string
  method: RecookMethod
  fromVersionId: string
  fromEngineVersion: string | null
  targetEngine: string
  preparedAt: string
}

type Place = Pick<HostContext, 'userDataFolder'>

const pendingMigrationsFile = ({ userDataFolder }: Place) =>
  join(userDataFolder, 'pending-migrations.json')

/** Two changes at once would each write over the other's. */
let lastChange: Promise<unknown> = Promise.resolve()

async function readPending(place: Place): Promise<Map<string, PendingRebuild>> {
  try {
    const { pending } = JSON.parse(await readFile(pendingMigrationsFile(place), 'utf8'))
    return new Map(Object.entries((pending ?? {}) as Record<string, PendingRebuild>))
  } catch {
    return new Map()
  }
}

function change(place: Place, edit: (pending: Map<string, PendingRebuild>) => void): Promise<void> {
  const changed = lastChange.then(async () => {
    const pending = await readPending(place)
    edit(pending)
    const text = JSON.stringify({ pending: Object.fromEntries(pending) }, null, 2)
    await writeFileAtomically(
      pendingMigrationsFile(place),
      text,
      `${pendingMigrationsFile(place)}.tmp-${process.pid}`,
    )
  })
  lastChange = changed.catch(() => {})
  return changed
}

export const allPendingRebuilds = async (place: Place) => [...(await readPending(place)).values()]

export const pendingRebuildFor = async (place: Place, courseId: string) =>
  (await readPending(place)).get(courseId.toLowerCase())

export const savePendingRebuild = (place: Place, rebuild: PendingRebuild) =>
  change(place, pending => pending.set(rebuild.courseId.toLowerCase(), rebuild))

export const removePendingRebuild = (place: Place, courseId: string) =>
  change(place, pending => pending.delete(courseId.toLowerCase()))

/** Forgets a rebuild and deletes its plugin, which nobody has published. */
export async function discardPendingRebuild(
  host: HostContext,
  { courseId, plugin }: PendingRebuild,
): Promise<void> {
  const { installDir } = await host.settings.getSettings()
  // The name comes from a file, and must not lead elsewhere.
  if (isPluginName(plugin)) {
    // Half of it would be taken for a rebuild to review, if the launcher ended now.
    await withPluginUnfinished(host, installDir, plugin, () =>
      removePlugin(installDir, plugin).catch(() => {}),
    )
  }
  await removePendingRebuild(host, courseId)
}
