import { useQuery, useQueryClient } from '@tanstack/react-query'
import { type ReactNode, useEffect, useState } from 'react'
import type { LayoutFeature } from '../../../course/layout/layout-document'
import type { LatLon } from '../../../server/types/place'
import type { CanvasPlace } from '../../course-map/hole-routes'
import { useEditableCard } from '../../courses/course-queries'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { useHostJobs } from '../../frame/host-job'
import { StudioSidebar } from '../../map/studio-sidebar'
import type { FootprintPlan } from '../footprint/footprint-plan'
import { elevationQuery } from '../terrain-queries'
import { BuildButton } from './build-button'
import { CrsDialog } from './crs-dialog'
import { FootprintCard } from './footprint-card'
import { MissingFootprint } from './missing-footprint'
import { SurveySources } from './survey-sources'
import { TerrainFactsBar } from './terrain-facts-bar'
import { terrainJobsOf } from './terrain-jobs'
import { TerrainMap } from './terrain-map'
import sidebar from './terrain-sidebar.module.css'
import { TerrainStatus } from './terrain-status'
import styles from './terrain-step-page.module.css'
import { TerrainWorkDialog } from './terrain-work-dialog'
import { TracingImagery } from './tracing-imagery'
import { useFootprintPlace } from './use-footprint-place'
import { useSurroundings } from './use-surroundings'
import { useSurveys } from './use-surveys'
import { useTerrainBuilds } from './use-terrain-builds'

/** What whoever places the footprint hands over. */
export type FootprintHandOver = {
  stored: FootprintPlan
  /** The draft's footprint or, under a drag, where it is just now. */
  plan: FootprintPlan
  onMove: (to: LatLon, isUnderWay: boolean) => void
  fitKey: string
  /** The plan editor. */
  controls: ReactNode
}

type Props = {
  directoryId: string
  courseShapes: readonly LayoutFeature[] | null
  courseCanvas: CanvasPlace | null
  footprint: FootprintHandOver
}

/** The ground of a course: its footprint, the surveys that cover it, and its building. */
export function TerrainStepPage({ directoryId, courseShapes, courseCanvas, footprint }: Props) {
  const jobs = terrainJobsOf(directoryId, useQueryClient())
  useEffect(() => jobs.enter(), [jobs])
  const otherBuild = useHostJobs().find(
    ({ kind, courseId, hasEnded }) => kind === 'terrain' && courseId !== directoryId && !hasEnded,
  )

  const elevation = useQuery(elevationQuery(directoryId))
  const place = useFootprintPlace(footprint, elevation.data?.plan)
  const builds = useTerrainBuilds(jobs, place)
  const surveys = useSurveys(directoryId, elevation, place, builds.build)
  const title = useEditableCard(directoryId).data?.title || 'Course'
  const surroundings = useSurroundings({ jobs, footprint: footprint.stored, plan: footprint.plan })
  const [isChoosingCrs, setChoosingCrs] = useState(false)

  const { build } = builds
  return (
    <div className={styles.page}>
      <TerrainFactsBar
        plan={place.plan}
        surroundings={surroundings.sizes?.outerMeters ?? null}
        horizon={surroundings.sizes?.horizonMeters ?? null}
        isAuto={surroundings.isAuto}
        heights={build?.minMax?.inner}
      >
        <BuildButton {...{ jobs, title, place, surveys, builds, surroundings, otherBuild }} />
      </TerrainFactsBar>
      <div className={styles.main}>
        <StudioSidebar
          id="studio-terrain-surveys"
          side="left"
          label="Surveys"
          className={sidebar.sidebar}
        >
          {elevation.data ? (
            <>
              <FootprintCard {...{ jobs, place, builds, surroundings }}>
                {footprint.controls}
              </FootprintCard>
              <section className={sidebar.card} data-tour="terrain-sources">
                <SurveySources
                  {...{ jobs, place, surveys }}
                  onSetCrs={() => setChoosingCrs(true)}
                />
                {build && !build.hasOverlays && (
                  <TracingImagery
                    {...{ jobs, title, place, build }}
                    isAwaited={builds.isAwaitingPictures}
                  />
                )}
                {!canBuildTerrainLocally() && (
                  <p className={sidebar.note}>
                    Terrain is built by the launcher, which is where the elevation tools run.
                    Elsewhere this page can still move the canvas and queue the work.
                  </p>
                )}
              </section>
              <TerrainStatus jobs={jobs} otherBuild={otherBuild} />
            </>
          ) : (
            <MissingFootprint read={elevation} />
          )}
        </StudioSidebar>
        <div className={styles.map}>
          <TerrainMap
            {...{ directoryId, courseShapes, courseCanvas, place, surveys, surroundings }}
            onMove={footprint.onMove}
            fitKey={footprint.fitKey}
          />
        </div>
      </div>
      <CrsDialog
        open={isChoosingCrs}
        crs={surveys.crs}
        onChoose={surveys.setCrs}
        onClose={() => setChoosingCrs(false)}
      />
      <TerrainWorkDialog runner={jobs.runner} />
    </div>
  )
}
