import { useEffect, useRef } from 'react'
import type { FootprintViewState } from '../../../server/types/directory-course'
import { Button } from '../../kit/button'
import { Spinner } from '../../kit/loading'
import { Notice } from '../../kit/notice'
import { AutoSizeButton } from '../footprint/auto-size-button'
import { footprintHelpTexts } from '../footprint/footprint-help-texts'
import rows from '../footprint/size-rows.module.css'
import { KilometreStepper } from './kilometre-stepper'
import type { SurroundingsChoice } from './surroundings-choice'
import styles from './surroundings-editor.module.css'
import {
  autoSurroundingSizes,
  formatKilometres,
  horizonLimits,
  leastHorizon,
  raisedHorizon,
  type SurroundingSizes,
  surroundingsLimits,
} from './surroundings-sizes'
import { usePendingSizes } from './use-pending-sizes'

type Props = {
  /** With the draft's choice. */
  state: FootprintViewState | null
  loading: boolean
  error: string | null
  /** A terrain build runs. */
  busy: boolean
  /** A choice is being applied. */
  measuring: boolean
  /** This program can measure what is seen. */
  canMeasure: boolean
  /** Sides set by hand, as the page shows them. */
  shown: SurroundingSizes | null
  /** Why nothing can be automatic for now. */
  autoWaits: string | null
  onApply: (choice: SurroundingsChoice) => Promise<void>
  /** Sides that are not applied yet. */
  onPreview: (sizes: SurroundingSizes | null) => void
  onRetry: (() => void) | null
}

/** How far the ground round a footprint reaches, and the horizon past it. */
export function SurroundingsEditor(props: Props) {
  const { state, loading, error } = props
  if (state) return <SurroundingsRows {...props} state={state} />
  if (loading) {
    return (
      <p className={styles.loading}>
        <Spinner label="" /> Reading the course's surroundings…
      </p>
    )
  }
  return (
    <Failure disabled={false} onRetry={props.onRetry}>
      {error ?? "The surroundings can't be read for this course."}
    </Failure>
  )
}

function Failure(props: { children: string; disabled: boolean; onRetry: (() => void) | null }) {
  const { children, disabled, onRetry } = props
  return (
    <Notice tone="danger" className={styles.error}>
      {children}
      {onRetry && (
        <Button size="sm" title="Try it again" disabled={disabled} onClick={onRetry}>
          Try again
        </Button>
      )}
    </Notice>
  )
}

function SurroundingsRows(props: Props & { state: FootprintViewState }) {
  const { state, error, busy, measuring, canMeasure, shown, autoWaits } = props
  const { onApply, onPreview, onRetry } = props
  const { surroundings, view, built } = state
  const { mode, innerMeters } = surroundings
  const automatic = view && autoSurroundingSizes(view, innerMeters)
  const settled: SurroundingSizes =
    (mode === 'auto' && automatic) ||
    (shown ?? {
      outerMeters: surroundings.outerMeters,
      horizonMeters: surroundings.horizonMeters,
    })
  const controls = useRef<HTMLDivElement>(null)
  const { pending, put, drop } = usePendingSizes(
    controls,
    [mode, settled.outerMeters, settled.horizonMeters].join(),
    onApply,
  )
  useEffect(() => onPreview(pending), [pending, onPreview])
  useEffect(() => () => onPreview(null), [onPreview])

  const { outerMeters, horizonMeters } = pending ?? settled
  const apply = (choice: SurroundingsChoice) => {
    drop()
    void onApply(choice)
  }
  const withOuter = (outer: number | null): SurroundingSizes => {
    const next = outer ?? innerMeters
    return { outerMeters: next, horizonMeters: raisedHorizon(horizonMeters, next) }
  }
  const withHorizon = (horizon: number | null) => ({ outerMeters, horizonMeters: horizon })

  const isWorking = busy || measuring
  const cannotAuto = view === null && !canMeasure
  const autoButton = (what: 'surroundings' | 'horizon', isAtAuto: boolean) => (
    <AutoSizeButton
      what={what}
      isAuto={!pending && (mode === 'auto' || isAtAuto)}
      disabled={isWorking || autoWaits !== null || cannotAuto}
      title={
        autoWaits ??
        (cannotAuto
          ? 'Auto needs what is seen from the course measured, which the launcher does'
          : `Size the ${what} as far as can be seen from the course, measured from its tees, greens and fairways`)
      }
      onAuto={() => apply({ auto: what })}
    />
  )
  const nearestHorizon = leastHorizon(outerMeters)
  return (
    <div ref={controls} className={rows.rows}>
      <KilometreStepper
        label="Surroundings"
        help={footprintHelpTexts.surroundings}
        limits={`The side of the square of ground built round the footprint, from its own ${formatKilometres(innerMeters)} km to ${formatKilometres(surroundingsLimits.most)} km`}
        value={outerMeters}
        least={innerMeters}
        {...surroundingsLimits}
        disabled={isWorking}
        onStep={outer => put(withOuter(outer))}
        onType={outer => apply(withOuter(outer))}
      >
        {autoButton('surroundings', outerMeters === automatic?.outerMeters)}
      </KilometreStepper>
      <KilometreStepper
        label="Horizon"
        help={footprintHelpTexts.horizon}
        limits={`The side of the square the far ground reaches, from the surroundings' ${formatKilometres(nearestHorizon)} km to ${formatKilometres(horizonLimits.most)} km; empty for none`}
        value={horizonMeters}
        least={nearestHorizon}
        {...horizonLimits}
        allowNone
        disabled={isWorking}
        onStep={horizon => put(withHorizon(horizon))}
        onType={horizon => apply(withHorizon(horizon))}
      >
        {autoButton('horizon', horizonMeters === automatic?.horizonMeters)}
      </KilometreStepper>
      {built && !built.current && <p className={styles.note}>{unbuiltNote(built)}</p>}
      {error && (
        <Failure disabled={isWorking} onRetry={onRetry}>
          {error}
        </Failure>
      )}
    </div>
  )
}

function unbuiltNote({ extentMeters, horizonMeters }: NonNullable<FootprintViewState['built']>) {
  const extent = extentMeters ? `, ${formatKilometres(extentMeters)} km across` : ''
  const horizon = horizonMeters ? ` with a ${formatKilometres(horizonMeters)} km horizon` : ''
  return `These surroundings aren't built yet: the course plays on the ground built before${extent}${horizon}. Process Terrain builds the new ones.`
}
