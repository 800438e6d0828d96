/*
 * Draws the one button that starts a terrain build, or reopens the progress of a build under way.
 * The running work comes from the store of `jobs.runner`, and the rest from the place, surveys,
 * builds and surroundings handed in. `whyNoBuild` weighs these into one reason or null; a reason
 * both disables the button and becomes its tooltip. A press gathers the current values and passes
 * them to `jobs.process`, together with the draft's own calls to submit or take back.
 */
import type { HostJob } from '../../../bridge/types/host-job'
import { useDraft } from '../../draft/use-draft'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { useStoreValue } from '../../frame/value-store'
import { Button } from '../../kit/button'
import { isSurroundingsChange } from '../surroundings/surroundings-choice'
import { ownFilesFallShort } from './survey-coverage'
import type { TerrainJobs } from './terrain-jobs'
import type { FootprintPlace } from './use-footprint-place'
import type { ShownSurroundings } from './use-surroundings'
import type { Surveys } from './use-surveys'
import type { TerrainBuilds } from './use-terrain-builds'

type Props = {
  jobs: TerrainJobs
  title: string
  place: FootprintPlace
  surveys: Surveys
  builds: TerrainBuilds
  surroundings: ShownSurroundings
  /** Of another course, under way. */
  otherBuild: HostJob | undefined
}

/** Builds the terrain and, while it does, shows how far it is. */
export function BuildButton(props: Props) {
  const { jobs, title, place, surveys, builds, surroundings } = props
  const { selected, isOwn, crs } = surveys
  const work = useStoreValue(jobs.runner.work)
  // The change to the surroundings may still be unsubmitted in the draft, so it is picked out here
  // and goes along with the build beside the stored view.
  const { surroundingsChange, submitNow, takeBack } = useDraft(draft => ({
    surroundingsChange: draft.slot('terrain').find(isSurroundingsChange),
    submitNow: draft.submitNow,
    takeBack: draft.takeBack,
  }))

  // This comes before the search for a blocker, as a running build would otherwise disable the
  // button that leads back to its progress.
  if (work.kind === 'running' && work.action === 'build') {
    return (
      <Button
        size="sm"
        variant="primary"
        data-tour="terrain-build"
        title="A build is running — this reopens its progress"
        onClick={jobs.runner.open}
      >
        Show progress
      </Button>
    )
  }
  // A CRS is sent just for the player's own files; for other surveys it is null, even if one is
  // set.
  const process = () =>
    jobs.process({
      title,
      plan: place.plan,
      group: selected,
      crs: isOwn ? crs : null,
      build: builds.build,
      view: surroundings.stored,
      surroundings: surroundingsChange,
      draft: { submitNow, takeBack },
    })
  // Undefined and null differ here: with undefined the selected survey's `cached` decides, while
  // null says outright that there is no build. This changes the label and the emphasis, not
  // whether the button can be pressed.
  const hasBuild = builds.build === undefined ? selected?.cached : builds.build !== null
  // Null leaves the button enabled, and the tooltip is then free to tell of a moved canvas.
  const blocker = whyNoBuild(props, work.kind === 'running')
  return (
    <Button
      size="sm"
      variant={hasBuild ? 'secondary' : 'primary'}
      data-tour="terrain-build"
      title={
        blocker ??
        (place.isMoved
          ? 'Builds the canvas as you have moved it, so the correction arrives with terrain'
          : undefined)
      }
      disabled={blocker !== null}
      onClick={process}
    >
      {hasBuild ? 'Reprocess Terrain' : 'Process Terrain'}
    </Button>
  )
}

/**
 * The first reason that applies wins, so the order sets what the player reads. Where terrain
 * cannot be built locally at all, that is said before anything about surveys or other work.
 */
function whyNoBuild({ place, surveys, surroundings, otherBuild }: Props, isWorking: boolean) {
  if (!canBuildTerrainLocally())
    return 'Terrain is built by the launcher, which is where the elevation tools run'
  // The same state needs two texts: own files do not reach far enough, whereas found surveys can
  // be searched for again.
  if (surveys.isOff)
    return surveys.isOwn
      ? ownFilesFallShort
      : 'The canvas has moved off these surveys — search again for the new position'
  if (otherBuild) return `The terrain of ${otherBuild.subject} is being built`
  // The button has returned early for a running build, so this text is about work of another kind.
  if (isWorking) return 'Other work on this terrain is not done yet'
  // A size that was just clicked belongs to the build.
  if (place.isSettling || surroundings.preview || surroundings.isApplying)
    return 'The footprint and its surroundings are still changing'
  // Comes last, so a missing choice is named when nothing else stands in the way.
  return surveys.selected ? null : 'No survey is chosen'
}
