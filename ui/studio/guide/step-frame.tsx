import { type ReactNode, useState } from 'react'
import { type CheckedHole, type HoleCheck, stepToDo } from '../../../course/draft/card/hole-checks'
import {
  type GuideStep,
  guideSteps,
  stepById,
  worksOnMap,
} from '../../../course/draft/steps/studio-steps'
import { PageArea } from '../../frame/page-area'
import { Button } from '../../kit/button'
import { StudioTourRunner } from '../tour/studio-tour-runner'
import { hasTour } from '../tour/tour-stops'
import type { GuidedProgress } from './guided-progress'
import styles from './step-frame.module.css'
import { type RailStep, StepRail } from './step-rail'
import { holesToDo, type StatusLines, type StepGate } from './step-status'

type Props = {
  /** The bar of the whole studio. */
  header?: ReactNode
  steps?: readonly GuideStep[]
  stepId: string
  progress: GuidedProgress
  reachable(id: string): boolean
  go(id: string): void
  /** Marks the open step as done and goes on. */
  finish(): void
  card: readonly CheckedHole[]
  coverage: readonly HoleCheck[]
  expectedHoles: number
  /** The map can tell what the steps on it lack. */
  checked?: boolean
  /** By step, what its body still waits for. */
  blocked?: Readonly<Record<string, string>>
  /** Steps without a Next button. */
  ownFinish?: readonly string[]
  /** Next waits until the step has what it needs. */
  locked?: boolean
  statusLines?: StatusLines
  gate?: StepGate | null
  notices?: ReactNode
  children: ReactNode
}

const cardSteps = new Set(['holes', 'scorecard', 'teeCard'])

export function StudioStepFrame({
  header,
  steps = guideSteps,
  stepId,
  progress,
  reachable,
  go,
  finish,
  card,
  coverage,
  expectedHoles,
  checked = true,
  blocked = {},
  ownFinish = [],
  locked = false,
  statusLines = {},
  gate = null,
  notices,
  children,
}: Props) {
  // That step's list counts every hole on which anything stands, which alone would read as done.
  const [openNote, setOpenNote] = useState<string | null>('layout')
  const [replay, setReplay] = useState({ stepId, count: 0 })
  // The tour was asked for at that step alone.
  if (replay.stepId !== stepId) setReplay({ stepId, count: 0 })
  const step = steps.find(({ id }) => id === stepId) ?? stepById(stepId)
  const checkOf = (id: string) =>
    checked || cardSteps.has(id) ? stepToDo(id, card, coverage, expectedHoles) : null
  const check = checkOf(stepId)
  const left = blocked[stepId] ?? check?.message ?? null

  const gateAt = gate ? steps.findIndex(({ id }) => id === gate.at) : -1
  const gateLocks = (index: number) => gateAt >= 0 && index > gateAt
  const rail = steps.map((one, index): RailStep => {
    const { id } = one
    const toDo = checkOf(id)
    const line =
      statusLines[id] ??
      (toDo
        ? ({ tone: 'todo', text: `${toDo.holes.length} to do` } as const)
        : progress.has(id)
          ? ({ tone: 'ok', text: 'Done' } as const)
          : undefined)
    const reason = gateLocks(index)
      ? `Not open yet: ${gate?.reason}`
      : reachable(id)
        ? null
        : 'Finish the steps before this one first'
    return { step: one, line, locked: reason }
  })

  const at = steps.findIndex(({ id }) => id === stepId)
  const gateReason = gate && gateAt >= 0 && at >= gateAt ? gate.reason : null
  const holdsNext = gateReason ?? (locked ? left : null)
  const nextTip = holdsNext
    ? `Not finished yet: ${holdsNext}`
    : left
      ? `Go on to the next step. Still to do here: ${left}`
      : 'Go on to the next step'
  const isMap = step !== undefined && (worksOnMap(step) || stepId === 'layout')
  const isNoteOpen = check !== null && openNote === stepId
  const isAdding = locked && stepId !== 'find' && ownFinish.includes(stepId)

  return (
    <div className={styles.frame} data-studio="">
      <div className={styles.bars}>
        {header}
        <div className={styles.bar}>
          <div className={styles.heading} data-tour="studio-heading">
            <h1 id="studio-step">{step?.label}</h1>
            <p title={step?.instruction}>{step?.instruction}</p>
            {check && (
              <button
                type="button"
                className={styles.chip}
                aria-expanded={isNoteOpen}
                aria-label={check.message}
                title={check.message}
                onClick={() => setOpenNote(isNoteOpen ? null : stepId)}
              >
                ● {holesToDo(check.holes.length)}
              </button>
            )}
          </div>
          <div className={styles.buttons}>
            {/* Its room is kept until the step is known: the buttons beside it stay under the pointer. */}
            {(!step || hasTour(stepId, isAdding)) && (
              <Button
                size="sm"
                variant="quiet"
                data-tour="studio-tour"
                disabled={!step}
                title="Show me round this step: what each thing on it does"
                onClick={() => setReplay({ stepId, count: replay.count + 1 })}
              >
                Tour
              </Button>
            )}
            {!ownFinish.includes(stepId) && (
              <Button
                size="sm"
                variant="primary"
                data-tour="studio-next"
                disabled={holdsNext !== null}
                title={nextTip}
                // A double click is one step. Whoever goes on clicking means each click.
                onClick={({ detail }) => detail !== 2 && finish()}
              >
                Next
              </Button>
            )}
          </div>
        </div>
      </div>
      <div className={styles.main}>
        <StepRail steps={rail} current={stepId} besideMap={isMap} go={go} />
        <section className={styles.step} aria-labelledby="studio-step">
          {(isNoteOpen || notices) && (
            <div className={styles.notices} data-over-map={isMap || undefined}>
              {isNoteOpen && <p className={styles.toDo}>{check.message}</p>}
              {notices}
            </div>
          )}
          <PageArea page={stepId}>{children}</PageArea>
        </section>
      </div>
      <StudioTourRunner key={stepId} stepId={stepId} replay={replay.count} adding={isAdding} />
    </div>
  )
}
