import type { KeyboardEvent, ReactNode, SyntheticEvent } from 'react'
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
    <table className={classNames(styles.grid, className)}>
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

/** The nines of a card. Its keys go across both: from hole 9 on to hole 10. */
export function CardNines({ className, children }: { className?: string; children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings the look of a form
    <div
      role="group"
      aria-label="Holes"
      className={className}
      onKeyDown={event => {
        if (event.ctrlKey || event.metaKey || event.altKey) return
        if (event.key === 'Tab') tabAcross(event)
        else moveByKey(event)
      }}
    >
      {children}
    </div>
  )
}

/** The cells of each row, and which of them the event comes from. */
function cellsAcross({ currentTarget, target }: SyntheticEvent<HTMLElement>) {
  const grids = [...currentTarget.querySelectorAll('table')]
  const rows = [...grids[0]!.rows].map((_, row) =>
    grids.flatMap(grid => [...grid.rows[row]!.querySelectorAll('td')]),
  )
  const isIn = (cell: HTMLElement) => cell.contains(target as HTMLElement)
  const y = rows.findIndex(row => row.some(isIn))
  return { rows, y, x: rows[y]?.findIndex(isIn) ?? -1 }
}

function tabAcross(event: KeyboardEvent<HTMLElement>) {
  const cells = cellsAcross(event).rows.flat()
  const inputs = cells.flatMap(cell => [...cell.querySelectorAll<HTMLElement>('input, select')])
  const at = inputs.indexOf(event.target as HTMLElement)
  const next = at < 0 ? undefined : inputs[at + (event.shiftKey ? -1 : 1)]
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
function moveByKey(event: KeyboardEvent<HTMLElement>) {
  const step = steps[event.key]
  const { target } = event
  if (!step || !(target instanceof HTMLInputElement) || target.type !== 'text') return
  event.preventDefault()
  const back = event.key === 'Enter' && event.shiftKey ? -1 : 1
  const [across, down] = step
  let { rows, x, y } = cellsAcross(event)
  for (;;) {
    x += across
    y += down * back
    const next = rows[y]?.[x]
    if (!next) return
    const input = next.querySelector<HTMLInputElement>('input[type="text"]')
    if (!input) continue
    input.focus()
    return
  }
}
