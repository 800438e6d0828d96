/*
 * Shows one line of labelled figures for a club: shot count, average carry and offline distance,
 * and the standard deviation of both.
 */
import { formatFixed, formatSigned } from './figures'
import shared from './player.module.css'

type Figure = number | null | undefined

type ShotSpreadProps = {
  count: number
  avgCarry: Figure
  avgOffline: Figure
  stdCarry: Figure
  stdOffline: Figure
}

/** How far a club's shots go on average, and how much they scatter. */
export function ShotSpread(spread: ShotSpreadProps) {
  // Only the average offline is written with its sign, since it has a side. The labels also serve
  // as keys and must differ.
  const facts = [
    ['Shots:', String(spread.count)],
    ['Avg carry:', formatFixed(spread.avgCarry, 0, 'y')],
    ['Avg offline:', formatSigned(spread.avgOffline, 1, 'y')],
    ['σ carry:', formatFixed(spread.stdCarry, 1, 'y')],
    ['σ offline:', formatFixed(spread.stdOffline, 1, 'y')],
  ] as const
  return (
    <p className={shared.facts}>
      {facts.map(([label, value]) => (
        <span key={label}>
          {label} <strong>{value}</strong>
        </span>
      ))}
    </p>
  )
}
