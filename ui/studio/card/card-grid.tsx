import type { KeyboardEvent, ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import styles from './card-grid.module.css'

type Props<Cell> = {
  cells: readonly Cell[]
  holeNumber(cell: Cell): number
  rows: readonly { label: string; title?: string; cell(cell: Cell): ReactNode }[]
  className?: string
}

/** Up to nine holes side by side, with a row for each thing that a card says of them. */
export function CardGrid<Cell>({ cells, holeNumber, rows, className }: Props<Cell>) {
  return (
    <table className={classNames(styles.grid, className)} onKeyDown={moveByKey}>
      <thead>
        <tr>
          <th scope="row">Hole</th>
          {cells.map(cell => (
            <th key={holeNumber(cell)} scope="col">
              {holeNumber(cell)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(row => (
          <tr key={row.label}>
            <th scope="row" title={row.title}>
              {row.label}
            </th>
            {cells.map(cell => (
              <td key={holeNumber(cell)}>{row.cell(cell)}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/**
 * The nines of a card. It is read across both: from hole 9, Tab goes on to hole 10 and not to the next
 * row.
 */
export function CardNines({ className, children }: { className?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div role="group" aria-label="Holes" className={className} onKeyDown={tabAcross}>
      {children}
    </div>
  )
}

function tabAcross(event: KeyboardEvent<HTMLElement>) {
  if (event.key !== 'Tab' || event.ctrlKey || event.metaKey || event.altKey) return
  const grids = [...event.currentTarget.querySelectorAll('table')]
  const rowCount = Math.max(0, ...grids.map(({ rows }) => rows.length))
  const cells = Array.from({ length: rowCount }, (_, row) =>
    grids.flatMap(({ rows }) => [
      ...(rows[row]?.querySelectorAll<HTMLElement>('td input, td select') ?? []),
    ]),
  ).flat()
  const at = cells.indexOf(event.target as HTMLElement)
  const next = at < 0 ? undefined : cells[at + (event.shiftKey ? -1 : 1)]
  if (!next) return
  event.preventDefault()
  next.focus()
}

const steps: Record<string, [across: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  Enter: [0, 1],
}

/** Arrows and Enter go from cell to cell, as in a spreadsheet. */
function moveByKey(event: KeyboardEvent<HTMLTableElement>) {
  const step = steps[event.key]
  const { target, currentTarget: table } = event
  if (!step || event.ctrlKey || event.metaKey || event.altKey) return
  if (!(target instanceof HTMLInputElement) || target.type !== 'text') return
  const cell = target.closest('td')
  const row = cell?.parentElement
  if (!cell || !(row instanceof HTMLTableRowElement)) return
  event.preventDefault()
  const back = event.key === 'Enter' && event.shiftKey ? -1 : 1
  const [across, down] = step
  let x = cell.cellIndex
  let y = row.rowIndex
  for (;;) {
    x += across
    y += down * back
    const next = table.rows[y]?.cells[x]
    if (!next) return
    const input = next.querySelector<HTMLInputElement>('input[type="text"]')
    if (!input) continue
    input.focus()
    return
  }
}
