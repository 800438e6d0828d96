import { useMemo } from 'react'
import type { ClubDistance } from '../../../server/types/stats'
import { type BagLabels, clubLabelText } from '../shared/bag'
import { clubShortLabel } from '../shared/clubs'
import shared from '../shared/player.module.css'
import { gappingRows } from './gapping'
import styles from './gapping-chart.module.css'

type GappingChartProps = { clubs: readonly ClubDistance[]; labels: BagLabels }

export function GappingChart({ clubs, labels }: GappingChartProps) {
  const rows = useMemo(() => gappingRows(clubs), [clubs])
  if (rows.length < 2) return null
  const longest = rows[0]!.carry
  return (
    <figure className={shared.panel}>
      <figcaption className={shared.heading}>
        <h3>Gapping</h3>
        <span className={shared.note}>Average raw carry, and the gap to the next club</span>
      </figcaption>
      <ol className={styles.list} aria-label="Bag gapping">
        {rows.map(({ clubCode, carry, gap }) => {
          const name = clubLabelText(clubCode, labels)
          const gapText = gap === null ? '' : `${gap} yds gap`
          return (
            <li
              key={clubCode}
              aria-label={`${name}: ${carry} yds${gapText && `, ${gapText}`}`}
              className={styles.club}
            >
              <span className={styles.name} title={name}>
                {clubShortLabel(clubCode)}
              </span>
              <span className={styles.track}>
                <span className={styles.bar} style={{ width: `${(carry / longest) * 100}%` }} />
              </span>
              <span className={styles.carry}>{carry} yds</span>
              <span className={styles.gap}>{gapText}</span>
            </li>
          )
        })}
      </ol>
    </figure>
  )
}
