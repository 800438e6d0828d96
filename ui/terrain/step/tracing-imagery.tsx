import { useEffect, useRef } from 'react'
import type { TerrainBuildRecord } from '../../../server/types/directory'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { useStoreValue } from '../../frame/value-store'
import { Button } from '../../kit/button'
import type { TerrainJobs } from './terrain-jobs'
import styles from './terrain-sidebar.module.css'
import type { FootprintPlace } from './use-footprint-place'

type Props = {
  jobs: TerrainJobs
  title: string
  place: FootprintPlace
  /** Of the ground where the footprint rests. */
  build: TerrainBuildRecord
  /** The server was asked for the pictures. */
  isAwaited: boolean
}

/** For terrain without pictures: gets them, and says why they are missing. */
export function TracingImagery({ jobs, title, place, build, isAwaited }: Props) {
  const work = useStoreValue(jobs.runner.work)
  const isWorking = work.kind === 'running'
  const isFetching = isAwaited || (isWorking && work.action === 'imagery')
  const isDesktop = canBuildTerrainLocally()
  // What lies on the tiles of the whole world has no heightmap of its own.
  const isOnWorldTiles = !build.files.rawHeightmap
  const waitsForSubmit = isOnWorldTiles && place.isRestingElsewhere
  // The steps after this one wait for it, and it would stand below the edge of the window.
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    panel.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <div ref={panel} className={styles.imagery}>
      <p className={styles.warning}>
        {waitsForSubmit
          ? 'Once this footprint is submitted, the steps after this one wait for its imagery.'
          : 'The steps after this one wait for the imagery.'}
      </p>
      {(isDesktop || isOnWorldTiles) && (
        <Button
          size="sm"
          variant="primary"
          disabled={isFetching || isWorking || waitsForSubmit}
          title={
            isOnWorldTiles
              ? "Fetches the satellite imagery tiles for this course's ground. No survey is downloaded again."
              : "Shades this canvas's stored heightmap and pulls the satellite tiles for it. No survey is downloaded again."
          }
          onClick={() => void jobs.fetchImagery({ title, plan: place.resting, build })}
        >
          {isFetching ? 'Fetching…' : 'Fetch the tracing imagery'}
        </Button>
      )}
      {waitsForSubmit && (
        <p className={styles.note}>
          Submit the moved footprint first: the imagery is fetched for the submitted footprint.
        </p>
      )}
      <p className={styles.note}>
        {isOnWorldTiles
          ? "This canvas's terrain is on the world tiles, but its imagery tiles are not fetched yet, so the map step would have nothing behind it. Fetching them takes a minute or two; the survey is not downloaded again."
          : `This canvas has terrain but no imagery — it was built before the satellite and hillshade came out of the same run, so the map step would have nothing behind it.${
              isDesktop
                ? ' Fetching it shades the stored heightmap and pulls the tiles; the survey is not downloaded again.'
                : ' The launcher can fetch it, which is where the elevation tools run.'
            }`}
      </p>
    </div>
  )
}
