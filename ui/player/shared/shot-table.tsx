/*
 * Draws a table of a round's shots, with columns chosen by its owner between fixed ones for
 * picking, number, clip and actions. A shot that the cameras measured gets a second row with its
 * swing figures. Picking is kept in the table itself, through the shared selection hook, which
 * also writes the ignored marks; editing, deleting and playing clips are handed to the owner. The
 * component is memoized, so it renders again when a prop is a new reference or its own selection
 * changes.
 */
import { Fragment, memo, type ReactNode } from 'react'
import type { RoundShot } from '../../../server/types/rounds'
import { Button } from '../../kit/button'
import { classNames } from '../../kit/class-names'
import { Table } from '../../kit/table'
import { PlayClipButtons } from '../clips/play-clip-buttons'
import type { ClipsByShot, ShotClip } from '../clips/shot-clips'
import { SwingMeasurementRow } from '../clips/swing-measurement-row'
import shared from './player.module.css'
import type { SwingsByShot } from './round-queries'
import { SelectCheckbox, ShotSelectionToolbar, useShotSelection } from './shot-selection'
import styles from './shot-table.module.css'

/** What tables of shots show of the cameras' work. */
export type ShotSwing = {
  clipsByShot: ClipsByShot
  /** Some shot of the round has a clip. */
  showClips: boolean
  /**
   * Gets the shot along with the clip, so the owner need not look up whose clip it is.
   */
  onPlayClip: (clip: ShotClip, shot: RoundShot) => void
  /**
   * A shot that is absent from this map gets no second row.
   */
  swingByShot: SwingsByShot
  /** Lengths in inches. */
  inches: boolean
}

export type ShotColumn = {
  /**
   * Also the React key of the column's cells, so no two columns of a table may share a heading.
   */
  heading: string
  title?: string
  /** Words, where the others have figures. */
  isText?: boolean
  /**
   * Runs for each shot whenever the table renders, a change of the selection included, so it
   * should stay cheap and have no side effects.
   */
  textOf: (shot: RoundShot) => ReactNode
}

type ShotTableProps = {
  /**
   * The marks of all picked shots are written under this one round, so `shots` must belong to it.
   */
  roundId: string
  shots: readonly RoundShot[]
  /** Such as "shot on this hole". */
  eachShot: string
  /** Between the shot's number and its clip. */
  columns: readonly ShotColumn[]
  /** Beside the shot's number. */
  tagsOf?: (shot: RoundShot) => ReactNode
  /**
   * Compared by reference, although its parts are taken out in the parameters. An owner that
   * builds a new object at each render loses the benefit of the memo, and the same holds for
   * `columns` and the callbacks.
   */
  shotSwing: ShotSwing
  onEdit: (shot: RoundShot) => void
  /**
   * Without it the rows have no "Delete" button.
   */
  onDelete?: (shot: RoundShot) => void
  /**
   * Raised by the shot's main row alone. Moving the pointer down to the row of swing figures
   * counts as leaving the shot.
   */
  onEnter?: (shotId: string) => void
  onLeave?: (shotId: string) => void
}

/** A row for each shot, and below it what the cameras measured of its swing. */
export const ShotTable = memo(function ShotTable({
  roundId,
  shots,
  eachShot,
  columns,
  tagsOf,
  shotSwing: { clipsByShot, showClips, onPlayClip, swingByShot, inches },
  onEdit,
  onDelete,
  onEnter,
  onLeave,
}: ShotTableProps) {
  // Called once for the whole table, so the toolbar, the heading box and the row boxes act on the
  // same picks.
  const selection = useShotSelection(roundId, shots)
  return (
    <div className={styles.place}>
      <ShotSelectionToolbar selection={selection} />
      <Table className={styles.table}>
        <thead>
          <tr>
            <th>
              <SelectCheckbox
                checked={selection.allSelected}
                onChange={selection.toggleAll}
                label={selection.allSelected ? 'Unselect every shot' : `Select every ${eachShot}`}
              />
            </th>
            <th>#</th>
            {columns.map(({ heading, title, isText }) => (
              <th key={heading} title={title} data-number={isText ? undefined : true}>
                {heading}
              </th>
            ))}
            {showClips && <th>Clip</th>}
            <th aria-label="Actions" />
          </tr>
        </thead>
        <tbody>
          {shots.map(shot => {
            // A mulligan is dimmed just like an ignored shot, but the toolbar's choice between
            // "Restore" and "Discard" looks at `ignored` alone.
            const { id, shotNumber, isMulligan, ignored } = shot
            // Undefined for a shot without measurements, which leaves out both the second row and
            // the style that goes with it.
            const swing = swingByShot.get(id)
            // The key sits on the fragment because a shot may have two rows. The second spans the
            // whole table: the box, the number and the actions make 3 beside the owner's columns,
            // and the clip column makes 4, so five columns with clips give 9. A further fixed
            // column must be added to that count as well.
            return (
              <Fragment key={id}>
                <tr
                  className={classNames(
                    (isMulligan || ignored) && shared.ignored,
                    swing && styles.measured,
                  )}
                  onPointerEnter={() => onEnter?.(id)}
                  onPointerLeave={() => onLeave?.(id)}
                >
                  <td>
                    <SelectCheckbox
                      checked={selection.isSelected(id)}
                      onChange={() => selection.toggle(id)}
                      label={`Select shot ${shotNumber}`}
                    />
                  </td>
                  <td>
                    <span className={shared.figure}>{shotNumber}</span>
                    {tagsOf?.(shot)}
                  </td>
                  {columns.map(({ heading, isText, textOf }) => (
                    <td
                      key={heading}
                      data-number={isText ? undefined : true}
                      className={shared.figure}
                    >
                      {textOf(shot)}
                    </td>
                  ))}
                  {showClips && (
                    <td>
                      <PlayClipButtons
                        clips={clipsByShot.get(id)}
                        onPlay={clip => onPlayClip(clip, shot)}
                      />
                    </td>
                  )}
                  <td className={styles.actions}>
                    <Button
                      size="sm"
                      variant="quiet"
                      title="Change this shot's club or swing length, or discard it from stats"
                      onClick={() => onEdit(shot)}
                    >
                      Edit
                    </Button>
                    {onDelete && (
                      <Button
                        size="sm"
                        variant="quiet"
                        title="Delete this shot from the session"
                        onClick={() => onDelete(shot)}
                      >
                        Delete
                      </Button>
                    )}
                  </td>
                </tr>
                {swing && (
                  <tr>
                    <td colSpan={columns.length + (showClips ? 4 : 3)} className={styles.swing}>
                      <SwingMeasurementRow metrics={swing} inches={inches} />
                    </td>
                  </tr>
                )}
              </Fragment>
            )
          })}
        </tbody>
      </Table>
    </div>
  )
})
