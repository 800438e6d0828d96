/*
 * Draws a golf scorecard as a table with a column for each hole and rows for tee lengths,
 * handicaps, pars, scores and putts. The holes are split by number into a front and a back nine,
 * and one helper fills the rows below the heading, placing the cells and the totals after each
 * nine. Lengths and pars are added up with gaps as zero, while scores and putts show dashes until
 * something has been played. The active tee decides the par that scores are judged against.
 */
import { Fragment, type ReactNode } from 'react'
import type { TeeColor } from '../../../server/types/courses'
import { classNames } from '../../kit/class-names'
import {
  isPar3Tee,
  parForTee,
  scoreStyle,
  teeColourCss,
  teeTextColour,
} from '../../play/game-settings/card-looks'
import { sumOf } from './averages'
import styles from './scorecard-table.module.css'

export type ScorecardHole = {
  holeNumber: number
  par: number
  /**
   * Null or absent falls back to `par`, so the women's row has a figure on holes without a par of
   * their own.
   */
  parWomen?: number | null
  /**
   * Zero is treated like a missing index: its cell stays empty, and it does not bring up the row
   * by itself.
   */
  handicapIndex?: number | null
  handicapIndexWomen?: number | null
  /** Yards by tee. */
  yardages: Readonly<Record<string, number | null | undefined>>
  /**
   * Null means not played: the cell shows "--" and the totals pass over it.
   */
  score: number | null
  /** Its score may still grow, and is no birdie yet. */
  isUnderWay?: boolean
  putts: number | null
}

type ScorecardTableProps = {
  /** In order. */
  holes: readonly ScorecardHole[]
  /**
   * Null gives a card without tee rows; pars and scores are still drawn.
   */
  teeBoxConfigs?: readonly { teeId: string; color: TeeColor }[] | null
  /**
   * Sets the par for scoring and marks the tee's row, the latter only when more than one tee is
   * listed.
   */
  activeTeeId: string | null | undefined
  /** Only these tees get a row; without any, all of them. */
  playedTeeIds?: readonly string[] | null
  showScores: boolean
  /**
   * Has no effect while `showScores` is false, because the putts row needs both.
   */
  showPutts?: boolean
}

type Figure = number | null | undefined

/**
 * The own-property test keeps a tee named like an inherited member, such as "constructor", from
 * yielding a function instead of a length.
 */
const yardsOf = (hole: ScorecardHole, teeId: string) =>
  Object.hasOwn(hole.yardages, teeId) ? hole.yardages[teeId] : null

/** The sum of what has been played, or "--". */
function playedSum(values: readonly Figure[]): ReactNode {
  // Tests the type and not the truth of a value, so a zero counts as played. The values 4, null, 5
  // give 9, and a list of nulls gives "--".
  const played = values.filter(value => typeof value === 'number')
  return played.length > 0 ? sumOf(played) : '--'
}

export function ScorecardTable({
  holes,
  teeBoxConfigs,
  activeTeeId,
  playedTeeIds,
  showScores,
  showPutts = true,
}: ScorecardTableProps) {
  // Chosen by hole number, not by position. With holes 10 to 18 alone this is empty, yet the "Out"
  // column is still drawn.
  const front = holes.filter(({ holeNumber }) => holeNumber >= 1 && holeNumber <= 9)
  // When this is empty, the "In" and "Total" columns disappear from the heading and the rows, and
  // "Out" is the only total.
  const back = holes.filter(({ holeNumber }) => holeNumber >= 10 && holeNumber <= 18)
  const parOf = ({ par }: ScorecardHole) => parForTee(par, activeTeeId)
  const womensParOf = ({ par, parWomen }: ScorecardHole) => parWomen ?? par
  // A hole without a figure adds zero, so a tee that lacks one hole's length has a total that is
  // short by that hole.
  const sum = (some: readonly ScorecardHole[], figureOf: (hole: ScorecardHole) => Figure) =>
    sumOf(some.map(hole => figureOf(hole) ?? 0))

  // The longest tee comes first, and tees of equal total keep their given order. The sort works on
  // the new array made by the steps before it, so the caller's list stays as it was. An empty
  // `playedTeeIds` keeps all tees, just as null does.
  const tees = (teeBoxConfigs ?? [])
    .filter(({ teeId }) => !playedTeeIds?.length || playedTeeIds.includes(teeId))
    .map(tee => ({ ...tee, total: sum(holes, hole => yardsOf(hole, tee.teeId)) }))
    .sort((a, b) => b.total - a.total)

  /** One row: its cells for each hole, and what stands below "Out", "In" and "Total". */
  const cells = (cellOf: (hole: ScorecardHole) => ReactNode, totals?: ReactNode[]) => (
    <>
      {front.map(hole => (
        <Fragment key={hole.holeNumber}>{cellOf(hole)}</Fragment>
      ))}
      <td className={styles.total}>{totals?.[0]}</td>
      {back.length > 0 && (
        <>
          {back.map(hole => (
            <Fragment key={hole.holeNumber}>{cellOf(hole)}</Fragment>
          ))}
          <td className={styles.total}>{totals?.[1]}</td>
          <td className={styles.total}>{totals?.[2]}</td>
        </>
      )}
    </>
  )
  // In the order "Out", "In", "Total". Nines of 3200 and 3100 yards give 3200, 3100 and 6300; a
  // tee row then turns a zero into "-".
  const threeTotals = (figureOf: (hole: ScorecardHole) => Figure) => {
    const out = sum(front, figureOf)
    const back9 = sum(back, figureOf)
    return [out, back9, out + back9]
  }
  // Each total stands for itself: with 40 strokes on the front nine and nothing on the back, the
  // three read 40, "--" and 40.
  const playedTotals = (figureOf: (hole: ScorecardHole) => Figure) =>
    [front, back, holes].map(some => playedSum(some.map(figureOf)))

  // The row would repeat the one above it if no hole differed, so a single differing hole is
  // needed. On a par 3 tee it is left out whatever the holes say.
  const hasWomensPar = !isPar3Tee(activeTeeId) && holes.some(hole => womensParOf(hole) !== hole.par)

  // The heading and `cells` must add the back nine under the same condition and in the same order,
  // or figures would stand below the wrong hole.
  return (
    <div className={styles.scroller}>
      <table className={styles.card} aria-label="Scorecard">
        <thead>
          <tr>
            <th scope="col">Hole</th>
            {front.map(({ holeNumber }) => (
              <th key={holeNumber} scope="col">
                {holeNumber}
              </th>
            ))}
            <th scope="col">Out</th>
            {back.length > 0 && (
              <>
                {back.map(({ holeNumber }) => (
                  <th key={holeNumber} scope="col">
                    {holeNumber}
                  </th>
                ))}
                <th scope="col">In</th>
                <th scope="col">Total</th>
              </>
            )}
          </tr>
        </thead>
        <tbody>
          {tees.map(({ teeId, color }) => (
            <tr
              key={teeId}
              className={classNames(tees.length > 1 && teeId === activeTeeId && styles.activeTee)}
            >
              <th
                scope="row"
                style={{ background: teeColourCss(color), color: teeTextColour(color) }}
              >
                {teeId}
              </th>
              {cells(
                hole => (
                  <td>{yardsOf(hole, teeId) || '-'}</td>
                ),
                threeTotals(hole => yardsOf(hole, teeId)).map(total => total || '-'),
              )}
            </tr>
          ))}
          {holes.some(({ handicapIndex }) => handicapIndex) && (
            <tr className={styles.quiet}>
              <th scope="row">Handicap</th>
              {cells(({ handicapIndex }) => (
                <td>{handicapIndex || null}</td>
              ))}
            </tr>
          )}
          {holes.some(({ handicapIndexWomen }) => (handicapIndexWomen ?? 0) > 0) && (
            <tr className={styles.quiet}>
              <th scope="row">Handicap (W)</th>
              {cells(({ handicapIndexWomen }) => (
                <td>{handicapIndexWomen || null}</td>
              ))}
            </tr>
          )}
          <tr className={styles.par}>
            <th scope="row">Par</th>
            {cells(
              hole => (
                <td>{parOf(hole)}</td>
              ),
              threeTotals(parOf),
            )}
          </tr>
          {hasWomensPar && (
            <tr className={styles.womensPar}>
              <th scope="row">Par (W)</th>
              {cells(
                hole => (
                  <td>{womensParOf(hole)}</td>
                ),
                [front, back, holes].map(some => sum(some, womensParOf)),
              )}
            </tr>
          )}
          {showScores && (
            <tr className={styles.scores}>
              <th scope="row">Score</th>
              {cells(
                hole => (
                  <td>
                    <span
                      className={styles.score}
                      data-score={hole.isUnderWay ? undefined : scoreStyle(hole.score, parOf(hole))}
                    >
                      {hole.score ?? '--'}
                    </span>
                  </td>
                ),
                playedTotals(({ score }) => score),
              )}
            </tr>
          )}
          {showScores && showPutts && (
            <tr className={styles.quiet}>
              <th scope="row">Putts</th>
              {cells(
                ({ putts }) => (
                  <td>{putts ?? '--'}</td>
                ),
                playedTotals(({ putts }) => putts),
              )}
            </tr>
          )}
        </tbody>
      </table>
    </div>
  )
}
