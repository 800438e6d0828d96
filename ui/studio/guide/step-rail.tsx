import { useEffect, useRef } from 'react'
import { type GuideStep, userBuiltSteps } from '../../../course/draft/steps/studio-steps'
import { stepsFoldBelow } from '../../map/sidebar-fold'
import { StudioSidebar } from '../../map/studio-sidebar'
import styles from './step-frame.module.css'
import type { StatusLine } from './step-status'

export type RailStep = {
  step: GuideStep
  line?: StatusLine
  /** Why the step cannot be opened. */
  locked: string | null
}

type Props = {
  steps: readonly RailStep[]
  current: string
  /** The open step needs the room. */
  besideMap: boolean
  go(id: string): void
}

/** All others keep the room for theirs, so that no step moves when it is known. */
const withoutLine = new Set(['align', 'look', ...userBuiltSteps])

const marks = { ok: '✓', todo: '●', info: null }

export function StepRail({ steps, current, besideMap, go }: Props) {
  const entries = steps.map((entry, index) => ({
    ...entry,
    number: index + 1,
    tip: entry.locked ?? entry.step.instruction,
  }))
  const shared = ({ step, locked }: RailStep) => ({
    type: 'button' as const,
    disabled: locked !== null,
    'aria-current': step.id === current ? ('step' as const) : undefined,
    onClick: () => go(step.id),
  })
  return (
    <StudioSidebar
      id="studio-steps"
      foldsBelow={besideMap ? stepsFoldBelow : 1200}
      side="left"
      label="Steps"
      as="nav"
      className={styles.rail}
      rail={
        <ol className={styles.folded}>
          {entries.map(entry => {
            const { step, line, number, tip } = entry
            return (
              <li key={step.id}>
                <FoldedStep
                  isCurrent={step.id === current}
                  {...shared(entry)}
                  aria-label={`${number} ${step.label}${line ? `: ${line.text}` : ''}`}
                  title={`${number}. ${step.label}${line ? ` (${line.text})` : ''}: ${tip}`}
                >
                  {number}
                  {line && marks[line.tone] && (
                    <span className={styles.mark} data-tone={line.tone}>
                      {marks[line.tone]}
                    </span>
                  )}
                </FoldedStep>
              </li>
            )
          })}
        </ol>
      }
    >
      <ol className={styles.steps}>
        {entries.map(entry => {
          const { step, line, number, tip } = entry
          return (
            <li key={step.id}>
              <button {...shared(entry)} title={tip}>
                <span className={styles.number}>{number}</span>
                <span className={styles.label}>
                  {step.label}
                  {(line || !withoutLine.has(step.id)) && (
                    <small data-tone={line?.tone}>{line?.text}</small>
                  )}
                </span>
              </button>
            </li>
          )
        })}
      </ol>
    </StudioSidebar>
  )
}

function FoldedStep({
  isCurrent,
  ...rest
}: React.ComponentPropsWithoutRef<'button'> & { isCurrent: boolean }) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isCurrent) button.current?.scrollIntoView({ block: 'nearest' })
  }, [isCurrent])
  return <button ref={button} {...rest} />
}
