import { useState } from 'react'
import type { TournamentBranch } from '../../../server/types/tournaments'
import { useAuth } from '../../frame/auth-provider'
import { ReadState } from '../../frame/read-state'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { shownPoints } from '../shared/figures'
import shared from '../shared/player.module.css'
import styles from './competitions.module.css'
import { useSeasonStandings } from './tournament-queries'
import { tourBranchLabels } from './tournament-texts'

type SeasonStandingsProps = { seasonId: string; branch: TournamentBranch }

export function SeasonStandings({ seasonId, branch }: SeasonStandingsProps) {
  const { authState } = useAuth()
  const standings = useSeasonStandings(seasonId, branch)
  const [picked, pick] = useState<string>()
  if (!standings.data) {
    return (
      <ReadState
        read={standings}
        loading={null}
        failed="The season's standings couldn't be loaded."
      />
    )
  }
  const { divisions } = standings.data
  const shown = divisions.find(({ divisionId }) => divisionId === picked) ?? divisions[0]
  return (
    <section className={shared.section}>
      <div className={shared.between}>
        <h2>{`Season standings — ${tourBranchLabels[branch]}`}</h2>
        <div className={shared.row}>
          {divisions.map(({ divisionId, divisionName }) => (
            <button
              key={divisionId}
              type="button"
              className={shared.chip}
              aria-pressed={divisionId === shown?.divisionId}
              onClick={() => pick(divisionId)}
            >
              {divisionName}
            </button>
          ))}
        </div>
      </div>
      {!shown || shown.entries.length === 0 ? (
        <p className={shared.note}>No points yet this season.</p>
      ) : (
        <div className={shared.panel}>
          <Table aria-label="Season standings">
            <thead>
              <tr>
                <th>Rank</th>
                <th>Player</th>
                <th data-number>Events</th>
                <th data-number>Wins</th>
                <th data-number>Points</th>
              </tr>
            </thead>
            <tbody>
              {shown.entries.map(entry => (
                <tr
                  key={entry.userId}
                  className={classNames(entry.userId === authState?.user.id && shared.isViewer)}
                >
                  <td className={shared.number}>{entry.rank}</td>
                  <td>{entry.displayName}</td>
                  <td data-number>{entry.events}</td>
                  <td data-number>{entry.wins}</td>
                  <td data-number className={styles.points}>
                    {shownPoints(entry.points)}
                  </td>
                </tr>
              ))}
            </tbody>
          </Table>
        </div>
      )}
    </section>
  )
}
