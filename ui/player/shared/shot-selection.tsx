/*
 * Keeps which shots of a table are picked and sets or clears their ignored mark in one write. The
 * hook holds the picked ids and narrows them to the shots now in the list; the toolbar shows their
 * count and starts the write. Once the round has been read again with the change, the ids that
 * were sent are unpicked. After a failure the picks stay for another try, unless the shots show
 * that the change arrived after all.
 */
import { useEffect, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import { roundsApi } from '../../frame/api/server'
import { Button } from '../../kit/button'
import checkboxStyles from '../../kit/checkbox.module.css'
import { toggled } from '../../kit/toggled'
import { useShotWrite } from './round-queries'
import styles from './shot-selection.module.css'

type Selectable = { id: string; ignored: boolean }

/** The shots picked in one table, to leave them out of the statistics or count them again. */
export function useShotSelection(roundId: string, shots: readonly Selectable[]) {
  // Ids and not shots, so the picks survive a new read of the round.
  const [picked, pick] = useState<ReadonlySet<string>>(new Set())
  // A shot that was deleted elsewhere stays picked, but counts no more.
  const selected = shots.filter(({ id }) => picked.has(id))
  const selectedIds = selected.map(({ id }) => id)
  // The length test keeps an empty table from showing its heading box as checked.
  const allSelected = shots.length > 0 && selected.length === shots.length
  const clear = () => pick(new Set())
  // Others may have been picked meanwhile.
  const unpick = (ids: readonly string[]) =>
    pick(now => new Set([...now].filter(id => !ids.includes(id))))
  const saving = useShotWrite(
    ({ ids, ignored }: { ids: string[]; ignored: boolean }) =>
      roundsApi.setShotsIgnored(roundId, ids, ignored),
    ({ ids }) => unpick(ids),
  )
  const { isError, variables: asked, reset } = saving
  // After a failure, true once no listed shot that was asked for still differs from the wanted
  // mark. A shot that has left the list does not stand in the way.
  const isIn =
    isError &&
    !shots.some(({ id, ignored }) => asked?.ids.includes(id) && ignored !== asked.ignored)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the answer was lost, as the next read shows
  useEffect(() => {
    // Does what a success would have done, and `reset` then clears the error so that the toolbar
    // stops reporting a failure.
    if (!isIn) return
    unpick(asked?.ids ?? [])
    reset()
  }, [isIn])
  return {
    selectedIds,
    isSelected: (id: string) => picked.has(id),
    toggle: (id: string) => pick(before => toggled(before, id)),
    allSelected,
    // Picking all starts from the listed shots alone, which also drops ids of shots that are gone.
    toggleAll: () => (allSelected ? clear() : pick(new Set(shots.map(({ id }) => id)))),
    clear,
    allSelectedIgnored: selected.length > 0 && selected.every(({ ignored }) => ignored),
    // Sends the ids as they are at the click, so shots picked during the write are neither sent
    // nor unpicked by it.
    setIgnored: (ignored: boolean) => saving.mutate({ ids: selectedIds, ignored }),
    busy: saving.isPending,
    failed: isError,
  }
}

export type ShotSelection = ReturnType<typeof useShotSelection>

/** Lies over the headings of its table, so that the rows stay under the pointer. */
export function ShotSelectionToolbar({ selection }: { selection: ShotSelection }) {
  const { selectedIds, allSelectedIgnored, setIgnored, clear, busy, failed } = selection
  const count = selectedIds.length
  if (count === 0) return null
  // Cuts the number off again, since the titles place it themselves: "3 selected shots" becomes
  // "selected shots".
  const shots = countNoun(count, 'selected shot').slice(`${count} `.length)
  return (
    <div role="toolbar" aria-label="Selected shots" className={styles.toolbar}>
      <span>{`${countNoun(count, 'shot')} selected`}</span>
      {failed && <span className={styles.failure}>Couldn't save. Try again.</span>}
      <Button
        size="sm"
        disabled={busy}
        title={
          allSelectedIgnored
            ? `Count the ${count} ${shots} in your stats again`
            : `Leave the ${count} ${shots} out of your stats. They stay in the list and can be restored.`
        }
        onClick={() => setIgnored(!allSelectedIgnored)}
      >
        {`${allSelectedIgnored ? 'Restore' : 'Discard'} ${count}`}
      </Button>
      <Button size="sm" variant="quiet" disabled={busy} title="Unselect every shot" onClick={clear}>
        Clear
      </Button>
    </div>
  )
}

type SelectCheckboxProps = { checked: boolean; onChange: () => void; label: string }

export const SelectCheckbox = ({ checked, onChange, label }: SelectCheckboxProps) => (
  <input
    type="checkbox"
    className={checkboxStyles.box}
    checked={checked}
    onChange={onChange}
    title={label}
    aria-label={label}
  />
)
