/*
 * Turns the result of a run into one sentence and, below it, a foldable list for each kind of
 * actor that was left behind. The kinds come from the listed actors themselves, so a kind without
 * actors gets no list.
 */
import { type ListedActor, type ListedKind, listedKindLabels } from './asset-manifest'
import type { BringResult as Result } from './bring-assets'
import styles from './bring-ue5-assets-panel.module.css'

/**
 * Caps the items drawn per kind; the summary still counts the full number.
 */
const shownActors = 50

/**
 * With 2 assets, 5 placed, 3 already there and no draft it reads "2 assets brought; 5 placed on
 * the course (3 were already there)."
 */
export function bringResultWords(result: Result): string {
  const { cancelled, assets, placed, drafted, alreadyPlaced } = result
  const stopped = cancelled ? 'Stopped. Run it again to pick up from here. ' : ''
  const where = drafted ? 'put in your draft, placed when you submit it' : 'placed on the course'
  const already = alreadyPlaced > 0 ? ` (${alreadyPlaced} were already there)` : ''
  return `${stopped}${assets} asset${assets === 1 ? '' : 's'} brought; ${placed} ${where}${already}.`
}

/** What the last run brought, and what it had to leave behind. */
export function BringResult({ result }: { result: Result }) {
  const { listed } = result
  // A Set keeps the order of insertion, so the groups follow the order in which their kinds first
  // occur.
  const kinds = [...new Set(listed.map(({ kind }) => kind))]
  return (
    <div className={styles.result}>
      <p role="status">{bringResultWords(result)}</p>
      {kinds.length > 0 && (
        <>
          <h3>What didn't come across</h3>
          {kinds.map(kind => (
            <LeftBehind key={kind} kind={kind} actors={listed.filter(one => one.kind === kind)} />
          ))}
        </>
      )}
    </div>
  )
}

/**
 * Of 63 actors, 50 are drawn and a last item says "and 13 more". A kind that has no label is shown
 * by its raw name.
 */
function LeftBehind({ kind, actors }: { kind: string; actors: ListedActor[] }) {
  const hidden = actors.length - shownActors
  return (
    <details>
      <summary>{`${listedKindLabels[kind as ListedKind] ?? kind} (${actors.length})`}</summary>
      <ul>
        {actors.slice(0, shownActors).map(({ actor, why }) => (
          <li key={`${actor} ${why}`}>{`${actor}: ${why}`}</li>
        ))}
        {hidden > 0 && <li>{`and ${hidden} more`}</li>}
      </ul>
    </details>
  )
}
