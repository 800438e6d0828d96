import { useState } from 'react'
import type { TournamentBranch } from '../../../server/types/tournaments'
import { ReadState } from '../../frame/read-state'
import shared from '../shared/player.module.css'
import { StandingsTable } from './standings-table'
import { useSeasonStandings } from './tournament-queries'
import { tourBranchLabels } from './tournament-texts'

type SeasonStandingsProps = { seasonId: string; branch: TournamentBranch }

export function SeasonStandings({ seasonId, branch }: SeasonStandingsProps) {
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
      <StandingsTable
        rows={shown?.entries ?? []}
        rankOf={({ rank }) => rank}
        played={['Events', ({ events }) => events]}
      />
    </section>
  )
}
