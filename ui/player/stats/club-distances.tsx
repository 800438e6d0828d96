import { useState } from 'react'
import type { ClubDistance } from '../../../server/types/stats'
import { ReadState } from '../../frame/read-state'
import { Table } from '../../kit/table'
import { type BagLabels, clubLabelText, hiddenClubName } from '../shared/bag'
import { formatFixed } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { useClubDistances } from '../shared/stats-queries'
import styles from './club-distances.module.css'
import { ClubShotsPanel } from './club-shots-panel'
import { GappingChart } from './gapping-chart'

export function ClubDistances() {
  const distances = useClubDistances()
  const labels = useBagLabels()
  const clubs = distances.data?.items ?? []
  if (distances.data && clubs.length === 0) return null
  return (
    <section className={shared.section}>
      <div className={shared.heading}>
        <h2>Club Distances</h2>
        {distances.data && (
          <p className={shared.note}>Click a club to see its shot history and dispersion map.</p>
        )}
      </div>
      {!distances.data && (
        <ReadState
          read={distances}
          loading="Loading club distances..."
          failed="Your club distances couldn't be loaded."
        />
      )}
      {clubs.length > 0 && (
        <>
          <div className={shared.panel}>
            <Table>
              <thead>
                <tr>
                  <th aria-label="Details" />
                  <th>Club</th>
                  <th data-number>Raw Carry</th>
                  <th data-number>Ball Speed</th>
                  <th data-number>Shots</th>
                </tr>
              </thead>
              <tbody>
                {clubs.map(club => (
                  <ClubDistanceRow key={club.club} club={club} labels={labels} />
                ))}
              </tbody>
            </Table>
          </div>
          <GappingChart clubs={clubs} labels={labels} />
        </>
      )}
    </section>
  )
}

export function ClubDistanceRow({ club, labels }: { club: ClubDistance; labels: BagLabels }) {
  const [isOpen, setOpen] = useState(false)
  const { club: code, averageRawCarry, averageBallSpeed, shotCount } = club
  const name = clubLabelText(code, labels)
  return (
    <>
      <tr className={shared.pressable} onClick={() => setOpen(!isOpen)}>
        <td className={styles.expander}>
          <button type="button" aria-expanded={isOpen} aria-label={`Shots with ${name}`}>
            <span aria-hidden="true">▸</span>
          </button>
        </td>
        <th scope="row" title={hiddenClubName(code, labels)}>
          {name}
        </th>
        <td data-number>{averageRawCarry === null ? '--' : `${averageRawCarry} yds`}</td>
        <td data-number>{formatFixed(averageBallSpeed, 1, ' mph')}</td>
        <td data-number>{shotCount}</td>
      </tr>
      {isOpen && (
        <tr>
          <td colSpan={5}>
            <ClubShotsPanel clubCode={code} />
          </td>
        </tr>
      )}
    </>
  )
}
