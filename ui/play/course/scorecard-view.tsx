import type { CourseCard } from '../../../server/types/courses'
import { scorecardTable, stripes, teeColours } from './scorecard'
import styles from './scorecard-view.module.css'

/** `builtBy` is the player whose build the card belongs to. */
export function ScorecardView({ card, builtBy }: { card: CourseCard; builtBy?: string }) {
  const { teeBoxes } = card
  const { head, rows } = scorecardTable(card)
  return (
    <section className={styles.scorecard}>
      <h3>
        Scorecard
        {builtBy && <small> as built by {builtBy}</small>}
      </h3>
      <ul className={styles.tees}>
        {teeBoxes.map(tee => (
          <li key={tee.teeId}>
            <span
              className={styles.colour}
              style={{ background: stripes(teeColours(tee, teeBoxes)) }}
            />
            {tee.teeId}
            {tee.courseRating && (
              <small>
                {tee.courseRating.toFixed(1)}
                {tee.slopeRating && ` / ${tee.slopeRating}`}
              </small>
            )}
          </li>
        ))}
      </ul>
      {card.holes.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide card is scrolled by keyboard too
        <section className={styles.scroll} tabIndex={0} aria-label="Holes and yardages">
          <table>
            <thead>
              <tr>
                <th scope="row">Hole</th>
                {head.map((text, column) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: columns stay where they are
                  <th key={column} scope="col" data-sum={/\D/.test(text) || undefined}>
                    {text}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody>
              {rows.map(({ label, cells }) => (
                <tr key={label}>
                  <th scope="row">{label}</th>
                  {cells.map((value, column) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: as above
                    <td key={column} data-sum={/\D/.test(head[column]!) || undefined}>
                      {value ?? (/\D/.test(head[column]!) ? '' : '-')}
                    </td>
                  ))}
                </tr>
              ))}
            </tbody>
          </table>
        </section>
      )}
    </section>
  )
}
