import type { WedgeRow } from '../../../server/types/stats'
import { ReadState } from '../../frame/read-state'
import { Table } from '../../kit/table'
import { clubLabelText, hiddenClubName } from '../shared/bag'
import { formatRounded } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { useWedgeMatrix } from '../shared/stats-queries'
import { swingLengths } from '../shared/swing-length'
import styles from './wedge-matrix.module.css'

type WedgeCell = WedgeRow['cells'][number]

export const wedgeCellNote = ({ shots, carrySpreadYards }: WedgeCell): string =>
  shots === 1 ? '1 shot' : `${shots} shots · ±${formatRounded(carrySpreadYards)} yds`

export function WedgeMatrix() {
  const matrix = useWedgeMatrix()
  const { data } = matrix
  return (
    <section className={shared.section}>
      <div className={shared.heading}>
        <h2>Wedge matrix</h2>
        <p className={shared.note}>
          Average raw carry at each swing length, from the shots tagged with one.
        </p>
      </div>
      {!data && (
        <ReadState
          read={matrix}
          loading="Loading the wedge matrix…"
          failed="Failed to load the wedge matrix."
        />
      )}
      {data?.rows.length === 0 && (
        <p className={shared.panel}>
          Nothing here yet. Play the Wedge Matrix game on the driving range to fill it: it walks
          each wedge through 1/4, 1/2, 3/4 and full swings.
        </p>
      )}
      {data && data.rows.length > 0 && <Matrix rows={data.rows} />}
    </section>
  )
}

function Matrix({ rows }: { rows: WedgeRow[] }) {
  const labels = useBagLabels()
  return (
    <div className={shared.panel}>
      <Table aria-label="Wedge matrix" className={styles.matrix}>
        <thead>
          <tr>
            <th>Club</th>
            {swingLengths.map(({ value, label }) => (
              <th key={value} data-number>
                {label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(({ club, cells }) => (
            <tr key={club}>
              <th scope="row" title={hiddenClubName(club, labels)} className={styles.club}>
                {clubLabelText(club, labels)}
              </th>
              {swingLengths.map(({ value }) => {
                const cell = cells.find(({ swingLength }) => swingLength === value)
                return (
                  <td key={value} data-number>
                    {cell ? `${cell.carryYards} yds` : '--'}
                    {cell && <small className={styles.note}>{wedgeCellNote(cell)}</small>}
                  </td>
                )
              })}
            </tr>
          ))}
        </tbody>
      </Table>
    </div>
  )
}
