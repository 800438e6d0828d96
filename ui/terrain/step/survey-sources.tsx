import { useEffect, useId, useRef } from 'react'
import { canBuildTerrainLocally } from '../../frame/bridge'
import { useStoreValue } from '../../frame/value-store'
import { Badge } from '../../kit/badge'
import { classNames } from '../../kit/class-names'
import { Spinner } from '../../kit/loading'
import { describeElevationSource } from '../generation/elevation-source-text'
import { ownFilesFallShort } from './survey-coverage'
import type { TerrainJobs } from './terrain-jobs'
import styles from './terrain-sidebar.module.css'
import type { FootprintPlace } from './use-footprint-place'
import type { Surveys } from './use-surveys'

type Props = {
  jobs: TerrainJobs
  place: FootprintPlace
  surveys: Surveys
  onSetCrs: () => void
}

/** The surveys that cover a footprint, to choose one from. */
export function SurveySources({ jobs, place, surveys, onSetCrs }: Props) {
  const { groups, selected, isOwn, select, failure, isOff } = surveys
  const work = useStoreValue(jobs.runner.work)
  const isWorking = work.kind === 'running'
  const isSearching = (isWorking && work.action === 'refresh') || surveys.isLoading
  const isDesktop = canBuildTerrainLocally()
  const importData = async () => {
    const group = await jobs.importData(place.isRestingElsewhere ? place.resting : null)
    if (group?.datasetKey) select(group.datasetKey)
  }
  const name = useId()
  const list = useRef<HTMLDivElement>(null)
  // Imported files are listed last, perhaps out of sight.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each import is to be seen
  useEffect(() => {
    if (isOwn)
      list.current?.querySelector(':checked')?.parentElement?.scrollIntoView({ block: 'nearest' })
  }, [isOwn, selected?.datasetKey])
  return (
    <>
      <header className={styles.header}>
        <h2>Data Sources</h2>
        <div className={styles.tools}>
          <button
            type="button"
            disabled={!isOwn || isWorking}
            title={
              isOwn || !selected
                ? 'Set CRS — the projection your imported files are in'
                : 'Surveys from the catalogues state their own projection'
            }
            onClick={onSetCrs}
          >
            Set CRS
          </button>
          <button
            type="button"
            aria-label="Refresh"
            className={classNames(isOff && !isOwn && styles.due)}
            disabled={isWorking || isSearching}
            title={
              isSearching
                ? 'Searching the catalogues…'
                : 'Search the elevation catalogues again for this canvas'
            }
            onClick={() => void jobs.refresh(place.isShownElsewhere ? place.plan : null)}
          >
            Refresh
          </button>
          <button
            type="button"
            disabled={isWorking || !isDesktop}
            title={isDesktop ? 'Import Data' : 'Importing needs the launcher'}
            onClick={() => void importData()}
          >
            Import
          </button>
        </div>
      </header>
      {isOff && (
        <p className={styles.warning}>
          {isOwn
            ? ownFilesFallShort
            : 'These were found for the canvas before it moved. Search again for the new position.'}
        </p>
      )}
      {isSearching ? (
        <p className={styles.busy}>
          <Spinner label="" /> Searching for the elevation data covering this canvas…
        </p>
      ) : failure !== null ? (
        <p role="alert" className={styles.failure}>
          {failure}
        </p>
      ) : !groups?.length ? (
        <p className={styles.note}>
          No elevation data covers this canvas. Importing files is the only way to give it terrain.
        </p>
      ) : (
        <div ref={list} role="radiogroup" aria-label="Elevation surveys" className={styles.surveys}>
          {groups.map((group, index) => (
            <label key={group.datasetKey ?? index}>
              <input
                type="radio"
                name={`dataset ${name}`}
                checked={group === selected}
                onChange={() => group.datasetKey && select(group.datasetKey)}
              />
              <span>
                {describeElevationSource(group)}
                <span className={styles.marks}>
                  {group.cached && <Badge tone="success">Built</Badge>}
                  {group.unprocessable && <Badge tone="danger">Failed before</Badge>}
                  {group.source === 'import' && <Badge tone="info">Your files</Badge>}
                </span>
              </span>
            </label>
          ))}
        </div>
      )}
    </>
  )
}
