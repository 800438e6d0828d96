/** How an export is told to the player: its steps, its log and how it ended. */
import type { HostJobNews } from '../../../bridge/types/host-job'
import type { Ue5ExportResult, Ue5ProgressEvent } from '../../../bridge/types/ue5'

export type ExportJobStep = {
  id: string
  label: string
  status: 'pending' | 'running' | 'completed'
  /** In milliseconds since 1970. */
  startedAt?: number
  durationMs?: number
}

export type ExportJob = {
  steps: ExportJobStep[]
  log: string[]
  busy: boolean
  error: string | null
  cancelled: boolean
}

export const exportLogLimit = 2000

const exportJobSteps: readonly ExportJobStep[] = [
  { id: 'boot', label: 'Launching the headless UE editor', status: 'pending' },
  { id: 'cook', label: 'Cooking + packaging course (UAT)', status: 'pending' },
]

/** An export by all that the editor has told of it, and by the answer of one that never got that far. */
export function exportJobOf(
  news: readonly HostJobNews<Ue5ProgressEvent>[],
  busy: boolean,
  answer?: Ue5ExportResult,
): ExportJob {
  const endOf = (phase: Ue5ProgressEvent['phase']) => news.find(({ word }) => word.phase === phase)
  const begun = exportJobSteps.map(({ id }) => news.find(({ word }) => word.stepId === id)?.at)
  const ended = [...begun.slice(1), endOf('done')?.at]
  const failure = endOf('error')?.word.error ?? answer?.error
  return {
    steps: exportJobSteps.map((step, index) => {
      const startedAt = begun[index]
      const endedAt = ended.slice(index).find(at => at !== undefined)
      if (startedAt === undefined) return step
      return endedAt === undefined
        ? { ...step, status: 'running', startedAt }
        : { ...step, status: 'completed', durationMs: endedAt - startedAt }
    }),
    log: news.flatMap(({ word }) => word.logLine ?? []),
    busy,
    error: failure || null,
    cancelled: endOf('cancelled') !== undefined || answer?.cancelled === true,
  }
}

export function exportTitle({ busy, error, cancelled }: ExportJob): string {
  if (error) return 'Export failed'
  if (busy) return 'Exporting from UE5'
  return cancelled ? 'Export cancelled' : 'Export complete'
}

export function exportJobDurationText(ms: number | undefined): string {
  if (ms === undefined) return ''
  return ms < 1000 ? '<1s' : `${Math.round(ms / 1000)}s`
}

const briefLength = 140

/** The first line that says something, cut to the length of a toast. */
export function briefMessage(text: string): string {
  const line = text.split('\n').find(one => one.trim())
  const brief = line?.trim() ?? text
  return brief.length > briefLength ? `${brief.slice(0, briefLength - 1)}…` : brief
}
