import type { ClubDistance } from '../../../server/types/stats'

export type GappingRow = {
  clubCode: string
  carry: number
  shots: number
  /** Yards to the next shorter club. */
  gap: number | null
}

/** 230.1 − 215.4 is 14.699999999999989 to a computer. */
const withoutNoise = (value: number) => Number(value.toFixed(6))

/** Longest first. */
export function gappingRows(clubs: readonly ClubDistance[]): GappingRow[] {
  const measured = clubs
    .flatMap(({ club, averageRawCarry, shotCount }) =>
      averageRawCarry && averageRawCarry > 0
        ? [{ clubCode: club, carry: averageRawCarry, shots: shotCount }]
        : [],
    )
    .sort((a, b) => b.carry - a.carry)
  return measured.map((row, index) => {
    const next = measured[index + 1]
    return { ...row, gap: next ? withoutNoise(row.carry - next.carry) : null }
  })
}
