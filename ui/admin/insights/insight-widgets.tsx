import type { ReactNode } from 'react'
import { Table } from '../../kit/table'
import { formatCount, formatShare, largest, sumOf } from './insight-figures'
import styles from './insights.module.css'

export const InsightStatTile = ({
  label,
  value,
  hint,
}: {
  label: string
  value: string
  hint?: string
}) => (
  <div className={styles.tile}>
    <span className={styles.tileLabel}>{label}</span>
    <strong className={styles.tileValue}>{value}</strong>
    {hint && <span className={styles.muted}>{hint}</span>}
  </div>
)

/** Also nothing shows as a sliver where others have something. */
export const ShareBar = ({ value, max }: { value: number; max: number }) => (
  <div className={styles.bar}>
    <div style={{ width: `${max > 0 ? Math.max(2, (100 * value) / max) : 0}%` }} />
  </div>
)

export const EmptyWindowNote = () => <p className={styles.muted}>Nothing in this window yet.</p>

export const Muted = ({ children }: { children: ReactNode }) => (
  <span className={styles.muted}>{children}</span>
)

export type Column<Row> = {
  header: string
  cell: (row: Row, index: number) => ReactNode
  /** Words stand at the left, numbers at the right. */
  isText?: true
}

type InsightTableProps<Row> = {
  rows: readonly Row[]
  rowKey: (row: Row) => string
  columns: readonly Column<Row>[]
  bar?: { of: (row: Row) => number | null; width: string }
  /** Rows without a rule above them belong to the row before. */
  hasRule?: (index: number) => boolean
}

/** One table of the insights, in the order the server gave. */
export function InsightTable<Row>({
  rows,
  rowKey,
  columns,
  bar,
  hasRule = () => true,
}: InsightTableProps<Row>) {
  if (rows.length === 0) return <EmptyWindowNote />
  const max = bar ? largest(rows, bar.of) : 0
  return (
    <Table className={styles.table}>
      <thead>
        <tr>
          {columns.map(({ header, isText }) => (
            <th key={header} data-number={!isText || undefined}>
              {header}
            </th>
          ))}
          {bar && <th style={{ width: bar.width }} aria-label="Share" />}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={rowKey(row)} data-ruled={hasRule(index) || undefined}>
            {columns.map(({ header, cell, isText }) => (
              <td key={header} data-number={!isText || undefined}>
                {cell(row, index)}
              </td>
            ))}
            {bar && (
              <td>
                <ShareBar value={bar.of(row) ?? 0} max={max} />
              </td>
            )}
          </tr>
        ))}
      </tbody>
    </Table>
  )
}

/** A count with its share of a whole. */
export const CountAndShare = ({ part, whole }: { part: number; whole: number }) => (
  <>
    {formatCount(part)} <Muted>{formatShare(part, whole)}</Muted>
  </>
)

type ValueShare = { value: string; installs: number }

export function ValueShareTable({ rows, unit }: { rows: readonly ValueShare[]; unit: string }) {
  const total = sumOf(rows, ({ installs }) => installs)
  return (
    <InsightTable
      rows={rows}
      rowKey={({ value }) => value}
      bar={{ of: ({ installs }) => installs, width: '33%' }}
      columns={[
        { header: unit, isText: true, cell: ({ value }) => value },
        {
          header: 'Installs',
          cell: ({ installs }) => <CountAndShare part={installs} whole={total} />,
        },
      ]}
    />
  )
}
