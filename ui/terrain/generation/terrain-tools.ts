/** Makes sure that the programs that build terrain are installed. */

import type { Bridge } from '../../../bridge/operations'
import type { TerrainEnvResult } from '../../../bridge/types/terrain'
import { wordList } from '../../../bridge/word-list'
import { getBridge } from '../../frame/bridge'
import { runHostJob } from '../../frame/host-job'
import type { JobProgress, JobStep } from '../../kit/job-progress'

/** A page's one-line status. */
export type Report = (message: string, percent?: number) => void

// Whoever cancelled and starts again waits for the same installation.
let provisioning: Promise<TerrainEnvResult> | null = null

function provision(bridge: Bridge): Promise<TerrainEnvResult> {
  // The promise is shared while it is pending and dropped once it settles, on failure as on
  // success, so a later call can start a new installation instead of getting the old result.
  provisioning ??= bridge.provisionTerrainEnv().finally(() => {
    provisioning = null
  })
  return provisioning
}

export async function ensureTerrainTools(report: Report = () => {}): Promise<void> {
  const bridge = getBridge()
  if (!bridge) throw new Error('Terrain builds run in the desktop app only.')
  // `missing` defaults to an empty list, which gives the message for a first setup; a list with
  // names in it gives the one for a repair.
  const { provisioned, override, problem, missing = [] } = await bridge.getTerrainEnvStatus()
  if (provisioned) return
  // A folder that was set explicitly is not repaired: this throws before any download begins.
  if (override) {
    throw new Error(
      problem ||
        'The terrain tools folder this launcher is set to use is missing some of its tools.',
    )
  }
  report(
    missing.length > 0
      ? `Repairing the terrain tools: ${wordList(missing)} ${missing.length === 1 ? 'is' : 'are'} missing, so they are downloaded again`
      : 'Setting up the terrain tools — a one-time download of a few GB',
  )
  const { ok, error } = await runHostJob({
    // Starting goes through `provision`, so a second caller joins the running installation rather
    // than asking the bridge for another.
    start: () => provision(bridge),
    listen: bridge.onTerrainEnvProgress,
    onProgress({ message }) {
      if (message) report(`Terrain tools: ${message}`)
    },
  })
  // A result that is not ok becomes an exception here, so callers can take a normal return to mean
  // that the tools are there.
  if (!ok) throw new Error(error || 'Terrain tools setup failed.')
}

/** Shows the installation as a job of one step. */
export async function ensureTerrainToolsStep(
  report: Report,
  onJob: (job: JobProgress) => void = () => {},
): Promise<void> {
  const id = 'terrain-tools'
  const label = 'Setting up the terrain tools'
  // Taken once, outside `show`, so that each update carries the same start and the elapsed time
  // does not jump back.
  const startedAt = new Date().toISOString()
  // The installation reports lines of text here and no percent, so the step stays at 0 and just
  // its detail changes.
  const show = (detail?: string) => {
    const step: JobStep = { id, label, percent: 0, status: 'running', startedAt }
    onJob({
      id,
      currentStepId: id,
      label,
      overallPercent: 0,
      steps: [detail ? { ...step, detail } : step],
    })
  }
  // Shown before the status is asked for, so the step is there during the check, even if it turns
  // out that nothing has to be installed.
  show()
  await ensureTerrainTools(line => {
    show(line)
    report(line)
  })
}
