import { useEffect, useId, useRef } from 'react'
import type { ElevationSourceGroup } from '../../../server/types/directory'
import { Badge } from '../../kit/badge'
import { classNames } from '../../kit/class-names'
import { Spinner } from '../../kit/loading'
import { describeElevationSource } from '../generation/elevation-source-text'
import styles from './terrain-sidebar.module.css'

type Props = {
  groups: readonly ElevationSourceGroup[] | undefined
  selected: ElevationSourceGroup | undefined
  onSelect: (datasetKey: string) => void
  isSearching: boolean
  error: string | null
  isOffSurveys: boolean
  isWorking: boolean
  isDesktop: boolean
  onSetCrs: () => void
  onRefresh: () => void
  onImport: () => void
}

/** The surveys that cover a footprint, to choose one from. */
export function SurveySources(props: Props) {
  const { groups, selected, onSelect, isSearching, error, isOffSurveys } = props
  const { isWorking, isDesktop, onSetCrs, onRefresh, onImport } = props
  const name = useId()
  const isOwn = selected?.source === 'import'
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
            className={classNames(isOffSurveys && styles.due)}
            disabled={isWorking || isSearching}
            title={
              isSearching
                ? 'Searching the catalogues…'
                : 'Search the elevation catalogues again for this canvas'
            }
            onClick={onRefresh}
          >
            Refresh
          </button>
          <button
            type="button"
            disabled={isWorking || !isDesktop}
            title={isDesktop ? 'Import Data' : 'Importing needs the launcher'}
            onClick={onImport}
          >
            Import
          </button>
        </div>
      </header>
      {isOffSurveys && (
        <p className={styles.warning}>
          These were found for the canvas before it moved. Search again for the new position.
        </p>
      )}
      {isSearching ? (
        <p className={styles.busy}>
          <Spinner label="" /> Searching for the elevation data covering this canvas…
        </p>
      ) : error !== null ? (
        <p role="alert" className={styles.failure}>
          {error}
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
                onChange={() => group.datasetKey && onSelect(group.datasetKey)}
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
