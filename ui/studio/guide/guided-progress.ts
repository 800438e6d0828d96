/** Which step of a guide is open, and which may be opened. */

import { useEffect, useState } from 'react'
import { parseJson } from '../../../course/catalogs/json-value'
import { type GuideStep, legacyStepIds } from '../../../course/draft/steps/studio-steps'
import { keepText, keptText } from '../../frame/kept-text'

/** The ids of the steps that were finished. */
export type GuidedProgress = ReadonlySet<string>

export const currentStepId = (id: string) => legacyStepIds.get(id) ?? id

const storageKey = (key: string) => `guided-editor:${key}`

export function readProgress(key: string): GuidedProgress {
  const stored = parseJson(keptText(storageKey(key))) ?? {}
  const done = Object.entries(stored).filter(([, value]) => value === 'done')
  return new Set(done.map(([id]) => currentStepId(id)))
}

function keepProgress(key: string, progress: GuidedProgress) {
  const done = Object.fromEntries([...progress].map(id => [id, 'done']))
  keepText(storageKey(key), JSON.stringify(done))
}

export const forgetProgress = (key: string) => keepText(storageKey(key), null)

type Walk = { steps: readonly GuideStep[]; progress: GuidedProgress; sequential: boolean }

const firstOpen = ({ steps, progress }: Walk) => steps.findIndex(({ id }) => !progress.has(id))

export function isStepReachable(walk: Walk, id: string): boolean {
  const at = walk.steps.findIndex(step => step.id === id)
  const frontier = firstOpen(walk)
  return at >= 0 && (!walk.sequential || frontier < 0 || at <= frontier)
}

export function openStepId(walk: Walk, requested: string | undefined): string {
  const wanted = requested && currentStepId(requested)
  if (wanted && isStepReachable(walk, wanted)) return wanted
  const { steps } = walk
  return (steps[firstOpen(walk)] ?? steps.at(-1))?.id ?? 'details'
}

type Options = {
  /** Names the stored progress. It is read once: give the component a key of its own for each. */
  key: string
  requested: string | undefined
  steps: readonly GuideStep[]
  /** Steps open one after the other, and what is done is kept. */
  sequential?: boolean
}

export function useGuidedProgress({ key, requested, steps, sequential = false }: Options) {
  const [progress, setProgress] = useState<GuidedProgress>(() =>
    sequential ? readProgress(key) : new Set(),
  )
  useEffect(() => {
    if (!sequential) forgetProgress(key)
  }, [key, sequential])

  const walk = { steps, progress, sequential }
  const stepId = openStepId(walk, requested)
  return {
    progress,
    stepId,
    reachable: (id: string) => isStepReachable(walk, id),
    /** Finishes the open step and goes to the next. */
    finish(go: (id: string) => void) {
      if (sequential) {
        const next = new Set(progress).add(stepId)
        setProgress(next)
        keepProgress(key, next)
      }
      const after = steps[steps.findIndex(({ id }) => id === stepId) + 1]
      if (after) go(after.id)
    },
  }
}
