import { useId, useMemo, useState } from 'react'
import { Link } from 'react-router'
import { countNoun } from '../../../course/basics/word-forms'
import type { SwingTrendRow } from '../../../server/types/stats'
import { ReadState } from '../../frame/read-state'
import { Button } from '../../kit/button'
import { Table } from '../../kit/table'
import { type BagLabels, clubLabelText } from '../shared/bag'
import { formatDegrees, formatRatio } from '../shared/figures'
import shared from '../shared/player.module.css'
import { useBagLabels } from '../shared/profile-query'
import { pageOfShot } from '../shared/shot-facts'
import { useSwingMetricTrend } from '../shared/stats-queries'
import styles from './swing-trends.module.css'
import { TrendChartCard, type TrendPoint } from './trend-chart-card'

type Measurement = 'tempo' | 'pelvisTurnTop' | 'thoraxTurnTop'

const cards = [
  {
    title: 'Tempo',
    help: 'Backswing time to downswing time; about 3 : 1 is typical.',
    field: 'tempo',
    format: formatRatio,
    step: 0.5,
  },
  {
    title: 'Hip turn at the top',
    help: 'How far the hips have turned at the top of the backswing.',
    field: 'pelvisTurnTop',
    format: formatDegrees,
    step: 10,
  },
  {
    title: 'Shoulder turn at the top',
    help: 'How far the shoulders have turned at the top of the backswing.',
    field: 'thoraxTurnTop',
    format: formatDegrees,
    step: 10,
  },
] as const satisfies { field: Measurement; [member: string]: unknown }[]

const monthAndDay = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' })
const shortDate = ({ shotAt }: SwingTrendRow) => monthAndDay.format(new Date(shotAt))

export const trendPointLabel = (row: SwingTrendRow, labels: BagLabels): string =>
  shortDate(row) + (row.clubUsed ? ` · ${clubLabelText(row.clubUsed, labels)}` : '')

/** In the order of the rows, without those in which the field was not measured. */
export function trendPoints(
  rows: readonly SwingTrendRow[],
  field: Measurement,
  labels: BagLabels,
): TrendPoint[] {
  return rows.flatMap(row => {
    const value = row[field]
    return typeof value === 'number'
      ? [{ key: row.id, value, label: trendPointLabel(row, labels) }]
      : []
  })
}

export function SwingTrends() {
  const trend = useSwingMetricTrend()
  const rows = trend.data?.items
  const labels = useBagLabels()
  const points = useMemo(() => {
    const oldestFirst = rows?.toReversed() ?? []
    return cards.map(({ field }) => trendPoints(oldestFirst, field, labels))
  }, [rows, labels])
  const [isOpen, setOpen] = useState(false)
  const tableId = useId()
  if (!rows) {
    return (
      <ReadState read={trend} loading={null} failed="Your swing measurements couldn't be loaded." />
    )
  }
  if (rows.length === 0) return null
  return (
    <section className={shared.section}>
      <div className={shared.heading}>
        <h2>Swing</h2>
        <p className={shared.note}>
          {`Measured by your swing cameras, over your last ${countNoun(rows.length, 'measured shot')}.`}
        </p>
      </div>
      <div className={styles.cards}>
        {cards.map((card, index) => (
          <TrendChartCard key={card.title} {...card} points={points[index]!} />
        ))}
      </div>
      <div>
        <Button
          size="sm"
          aria-expanded={isOpen}
          aria-controls={isOpen ? tableId : undefined}
          title={
            isOpen
              ? 'Hide the table of swing numbers'
              : "Show every measured shot's swing numbers in a table"
          }
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? 'Hide the numbers' : 'Show the numbers'}
        </Button>
      </div>
      {isOpen && (
        <div id={tableId} className={shared.panel}>
          <SwingNumbers rows={rows} labels={labels} />
        </div>
      )}
    </section>
  )
}

function SwingNumbers({ rows, labels }: { rows: SwingTrendRow[]; labels: BagLabels }) {
  return (
    <Table aria-label="Swing numbers by shot">
      <thead>
        <tr>
          <th>Date</th>
          <th>Club</th>
          <th>Course</th>
          <th data-number>Tempo</th>
          <th data-number>Hip Turn</th>
          <th data-number>Shoulder Turn</th>
          <th data-number>X-Factor</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(row => (
          <tr key={row.id}>
            <td>
              <Link
                to={pageOfShot(row)}
                title={`Open this shot's ${row.isPractice ? 'practice session' : 'round'}`}
              >
                {shortDate(row)}
              </Link>
            </td>
            <td>{clubLabelText(row.clubUsed, labels)}</td>
            <td>{row.courseName || (row.isPractice ? 'Practice' : '--')}</td>
            <td data-number>{formatRatio(row.tempo)}</td>
            <td data-number>{formatDegrees(row.pelvisTurnTop)}</td>
            <td data-number>{formatDegrees(row.thoraxTurnTop)}</td>
            <td data-number>{formatDegrees(row.xFactorTop)}</td>
          </tr>
        ))}
      </tbody>
    </Table>
  )
}
