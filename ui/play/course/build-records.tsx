import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { countNoun } from '../../../course/basics/word-forms'
import type { UserCourse } from '../../../server/types/directory'
import { joinParts } from '../../courses/listing-texts'
import { coursesApi } from '../../frame/api/server'
import { isWindowsDesktop } from '../../frame/bridge'
import styles from './course-detail.module.css'

const toParText = (toPar: number) => (toPar === 0 ? 'E' : toPar > 0 ? `+${toPar}` : String(toPar))

/** What a player's build of a course is, and who played it best. */
export function BuildRecords({ build }: { build: UserCourse }) {
  const { id, holeCount, isPlayable, isMine } = build
  const { data: records } = useQuery({
    queryKey: ['courses', 'records', id],
    queryFn: () => coursesApi.getRecords(id),
    meta: { quiet: true },
  })
  const facts = joinParts([
    holeCount > 0 && countNoun(holeCount, 'hole'),
    !isPlayable && 'not published yet',
  ])
  return (
    <section className={styles.part}>
      {facts && <p>{facts}</p>}
      {records && (
        <>
          <h3>
            Course records <small>{joinParts(['all versions', records.presetName])}</small>
          </h3>
          {records.entries.length === 0 ? (
            <p>No records set yet — first round on it takes the board.</p>
          ) : (
            <ol className={styles.records}>
              {records.entries.slice(0, 5).map(entry => (
                <li key={entry.roundId}>
                  <span>{entry.rank}</span>
                  <strong>{entry.displayName || 'Unknown player'}</strong>
                  <span>{entry.teeId}</span>
                  <span>{entry.strokes}</span>
                  <span>{toParText(entry.toPar)}</span>
                </li>
              ))}
            </ol>
          )}
        </>
      )}
      {isMine && isWindowsDesktop() && (
        <Link to={`/app/courses/${id}/studio`} title="Open your build of this course in Greenloft">
          Open in Greenloft
        </Link>
      )}
    </section>
  )
}
