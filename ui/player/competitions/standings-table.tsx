import { useAuth } from '../../frame/auth-provider'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { shownPoints } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './competitions.module.css'

type Standing = { userId: string; displayName: string; wins: number; points: number }

type Props<Row> = {
  rows: readonly Row[]
  rankOf: (row: Row) => string | number
  /** What points are had for, such as "Events", and how many the player was in. */
  played: readonly [heading: string, countOf: (row: Row) => number]
}

/** The season's players by their points. */
export function StandingsTable<Row extends Standing>({ rows, rankOf, played }: Props<Row>) {
  const { authState } = useAuth()
  const [heading, countOf] = played
  if (rows.length === 0) return <p className={shared.note}>No points yet this season.</p>
  return (
    <div className={shared.panel}>
      <Table aria-label="Season standings">
        <thead>
          <tr>
            <th>Rank</th>
            <th>Player</th>
            <th data-number>{heading}</th>
            <th data-number>Wins</th>
            <th data-number>Points</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(row => (
            <tr
              key={row.userId}
              className={classNames(row.userId === authState?.user.id && shared.isViewer)}
            >
              <td className={shared.number}>{rankOf(row)}</td>
              <td>{row.displayName}</td>
              <td data-number>{countOf(row)}</td>
              <td data-number>{row.wins}</td>
              <td data-number className={styles.points}>
                {shownPoints(row.points)}
              </td>
            </tr>
          ))}
        </tbody>
      </Table>
    </div>
  )
}
