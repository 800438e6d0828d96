/*
 * Puts the plan editor, handed in as children, and the surroundings editor on one card, with notes
 * on what the footprint's size and place mean. The card keeps no state of its own: the place,
 * builds and surroundings come in as props, and changes go back through the functions on
 * `surroundings`. The store of running work decides whether the surroundings can be edited at the
 * moment. A last note compares the draft's footprint with the course's own when the two differ in
 * what is shown.
 */
import type { ReactNode } from 'react'
import { useStoreValue } from '../../frame/value-store'
import { isTooWideForHeights } from '../../map/load-terrain-tiles'
import { SidebarFoldButton } from '../../map/studio-sidebar'
import { type FootprintPlan, footprintSides } from '../footprint/footprint-plan'
import { SurroundingsEditor } from '../surroundings/surroundings-editor'
import { canMeasureView } from '../surroundings/viewshed-job'
import { formatDistance } from './terrain-facts-bar'
import type { TerrainJobs } from './terrain-jobs'
import sidebar from './terrain-sidebar.module.css'
import type { FootprintPlace } from './use-footprint-place'
import type { ShownSurroundings } from './use-surroundings'
import type { TerrainBuilds } from './use-terrain-builds'

type Props = {
  jobs: TerrainJobs
  place: FootprintPlace
  builds: TerrainBuilds
  surroundings: ShownSurroundings
  /** The plan editor. */
  children: ReactNode
}

/** Where the footprint lies and how far its ground reaches, to be changed. */
export function FootprintCard({ jobs, place, builds, surroundings, children }: Props) {
  // `plan` is the footprint on show and `stored` the course's own. `isMoved` makes Auto wait for a
  // submit, while `isShownElsewhere` brings up the note that compares the two.
  const { stored, plan, isMoved, isShownElsewhere } = place
  // `build` belongs to the shown plan and `storedBuild` to the course's own, so the note has four
  // endings. If the course's own is built and this one is not, it suggests building or undoing; if
  // neither is, it says 'either'.
  const { build, storedBuild } = builds
  // Running work makes the surroundings editor busy unless it is a measurement, which the editor
  // is told of separately through `measuring`.
  const work = useStoreValue(jobs.runner.work)
  // The note on wide maps gets the size of the shown plan but the heightmap of its build, which is
  // null while there is none.
  return (
    <section className={sidebar.card} data-tour="terrain-canvas">
      <header className={sidebar.header}>
        <h2>Footprint</h2>
        <SidebarFoldButton />
      </header>
      {children}
      <SurroundingsEditor
        state={surroundings.state}
        loading={surroundings.isLoading}
        error={surroundings.failureText}
        busy={work.kind === 'running' && work.action !== 'measure'}
        measuring={surroundings.isApplying}
        canMeasure={canMeasureView()}
        shown={surroundings.byHand}
        autoWaits={
          isMoved
            ? 'Submit the moved footprint first: Auto measures what is seen from the submitted footprint'
            : null
        }
        onApply={surroundings.applySurroundings}
        onPreview={surroundings.setPreview}
        onRetry={surroundings.retry}
      />
      {isTooWideForHeights({
        canvasSizeMeters: plan.innerMeters,
        rawHeightmap: build?.files.rawHeightmap ?? null,
      }) && (
        <p className={sidebar.note}>
          Maps over 5 km across have no hillshade and no slopes: reading so much ground takes
          minutes. The game has all of it.
        </p>
      )}
      {isShownElsewhere && (
        <p className={sidebar.note}>
          {`This is your draft's footprint, ${sizeText(plan)}. The course's own is ${sizeText(stored)}, ${
            storedBuild
              ? `and its terrain is built.${build ? '' : ' Build this one too, or Undo the move.'}`
              : `and has no terrain built${build ? '' : ' either'}.`
          }`}
        </p>
      )}
    </section>
  )
}

/**
 * Width comes first, then length. Both footprints in the note go through here, so their sizes can
 * be compared at a glance.
 */
function sizeText(plan: FootprintPlan) {
  const { width, length } = footprintSides(plan)
  return `${formatDistance(width)} by ${formatDistance(length)}`
}
