import { useCallback, useMemo, useState } from 'react'
import type { RoundShot } from '../../../server/types/rounds'
import { clubLabelText } from '../shared/bag'
import { flightColumns } from '../shared/flight-columns'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { ShotSpread } from '../shared/shot-spread'
import { type ShotSwing, ShotTable } from '../shared/shot-table'
import { useShotEditing } from '../shared/use-shot-editing'
import { ClubDot } from './club-legend-chip'
import { type RangeClub, rangeClubStats } from './range-clubs'
import styles from './range-session.module.css'
import { RangeSessionMap } from './range-session-map'

type RangeClubGroupProps = { group: RangeClub; roundId: string; shotSwing: ShotSwing }

export function RangeClubGroup({ group, roundId, shotSwing }: RangeClubGroupProps) {
  const { clubCode, shots } = group
  const name = clubLabelText(clubCode, useBagLabels())
  const [highlighted, setHighlighted] = useState<string | null>(null)
  const { edit, askToDelete, dialogs } = useShotEditing<RoundShot>(() => ({
    id: roundId,
    name: 'practice session',
  }))
  const leave = useCallback(
    (id: string) => setHighlighted(current => (current === id ? null : current)),
    [],
  )
  return (
    <section className={shared.panel} aria-label={name}>
      <header className={styles.club}>
        <h3 className={styles.name}>
          <ClubDot clubCode={clubCode} />
          {name}
        </h3>
        <ClubStats shots={shots} />
      </header>
      <div className={styles.body}>
        <div className={styles.map}>
          <RangeSessionMap shots={shots} highlightClub={clubCode} highlightShotId={highlighted} />
        </div>
        <ShotTable
          roundId={roundId}
          shots={shots}
          eachShot={`${name} shot`}
          columns={flightColumns}
          shotSwing={shotSwing}
          onEnter={setHighlighted}
          onLeave={leave}
          onEdit={edit}
          onDelete={askToDelete}
        />
      </div>
      {dialogs}
    </section>
  )
}

function ClubStats({ shots }: { shots: readonly RoundShot[] }) {
  const spread = useMemo(() => rangeClubStats(shots), [shots])
  return <ShotSpread {...spread} />
}
