import { useMemo, useRef, useState } from 'react'
import checkbox from '../../kit/checkbox.module.css'
import { toggled } from '../../kit/toggled'
import { FoldingPanel } from '../folding-panel'
import { type ListedShapes, originLabel, type ShapeListRow, shapeListRows } from './shape-list-rows'
import styles from './shapes-list.module.css'

/** In pixels, and as the stylesheet has it. */
const shapeRowHeight = 28
const shapeRowOverscan = 8

type ShapesListProps = ListedShapes & {
  hidden: ReadonlySet<string>
  selected: ReadonlySet<string>
  onSelect: (id: string, additive: boolean) => void
  onShow: (id: string, shown: boolean) => void
  /** The greatest height of the rows together. */
  height?: number
}

/** What is searched for, and the groups folded away. */
type Search = { find: string; folded: ReadonlySet<string> }

/** The shapes of a step of the studio, to find, show and select them. */
export function ShapesList(props: ShapesListProps) {
  const { ids } = props
  const [isFolded, setFolded] = useState(false)
  // Kept here, so that the list comes back as it was folded away.
  const [search, setSearch] = useState<Search>({ find: '', folded: new Set() })
  return (
    <FoldingPanel
      label="Shapes"
      heading={
        <>
          Shapes <span className={styles.count}>{ids.length.toLocaleString()}</span>
        </>
      }
      hints={{ fold: "Fold the step's shapes away", unfold: "Show the step's shapes" }}
      isFolded={isFolded}
      onFold={setFolded}
    >
      {ids.length > 0 ? (
        <FoundShapes {...props} search={search} onSearch={setSearch} />
      ) : (
        <p className={styles.none}>None on this step yet.</p>
      )}
    </FoldingPanel>
  )
}

function FoundShapes({
  ids,
  titles,
  groups,
  origin,
  kindWords,
  height = 280,
  hidden,
  selected,
  onSelect,
  onShow,
  search,
  onSearch,
}: ShapesListProps & { search: Search; onSearch: (search: Search) => void }) {
  const { find, folded } = search
  const [offset, setOffset] = useState(0)
  const list = useRef<HTMLDivElement>(null)
  const rows = useMemo(
    () => shapeListRows({ ids, titles, groups, origin, kindWords, find, folded }),
    [ids, titles, groups, origin, kindWords, find, folded],
  )
  const shownHeight = Math.min(height, rows.length * shapeRowHeight)
  const first = Math.max(0, Math.floor(offset / shapeRowHeight) - shapeRowOverscan)
  const end = Math.ceil((offset + shownHeight) / shapeRowHeight) + shapeRowOverscan

  const fold = (id: string) => onSearch({ find, folded: toggled(folded, id) })
  const draw = (row: ShapeListRow) =>
    row.kind === 'group' ? (
      <GroupRow row={row} isFinding={find.trim() !== ''} onFold={() => fold(row.group.id)} />
    ) : (
      <ShapeRow
        row={row}
        isShown={!hidden.has(row.id)}
        isSelected={selected.has(row.id)}
        onSelect={additive => onSelect(row.id, additive)}
        onShow={shown => onShow(row.id, shown)}
      />
    )
  return (
    <>
      <input
        type="search"
        className={styles.find}
        aria-label="Find a shape"
        placeholder="Find: green 7, bunker, drawn…"
        title="Find shapes by name, kind, hole or where they came from"
        value={find}
        onChange={event => {
          onSearch({ find: event.currentTarget.value, folded })
          setOffset(0)
          if (list.current) list.current.scrollTop = 0
        }}
      />
      {rows.length === 0 ? (
        <p className={styles.none}>No shape matches.</p>
      ) : (
        <div
          ref={list}
          className={styles.list}
          style={{ height: shownHeight }}
          onScroll={event => setOffset(event.currentTarget.scrollTop)}
        >
          <div style={{ height: rows.length * shapeRowHeight }}>
            {rows.slice(first, end).map((row, index) => (
              <div
                key={row.kind === 'group' ? `group ${row.group.id}` : row.id}
                className={styles.row}
                style={{ top: (first + index) * shapeRowHeight }}
              >
                {draw(row)}
              </div>
            ))}
          </div>
        </div>
      )}
    </>
  )
}

type GroupRowProps = {
  row: Extract<ShapeListRow, { kind: 'group' }>
  isFinding: boolean
  onFold: () => void
}

function GroupRow({ row: { group, count, folded }, isFinding, onFold }: GroupRowProps) {
  const { label } = group
  return (
    <button
      type="button"
      className={styles.group}
      aria-label={`${label}: ${count} ${count === 1 ? 'shape' : 'shapes'}`}
      aria-expanded={!folded}
      title={folded && !isFinding ? `Show ${label}'s shapes` : `Fold ${label} away`}
      onClick={onFold}
    >
      {folded ? '▸' : '▾'} {label} <span className={styles.count}>{count.toLocaleString()}</span>
    </button>
  )
}

type ShapeRowProps = {
  row: Extract<ShapeListRow, { kind: 'shape' }>
  isShown: boolean
  isSelected: boolean
  onSelect: (additive: boolean) => void
  onShow: (shown: boolean) => void
}

function ShapeRow({ row, isShown, isSelected, onSelect, onShow }: ShapeRowProps) {
  const { title, origin } = row
  return (
    <div className={styles.shape} data-selected={isSelected || undefined}>
      <input
        type="checkbox"
        className={checkbox.box}
        aria-label={`Show ${title}`}
        title={`Show or hide ${title} on the map`}
        checked={isShown}
        onChange={event => onShow(event.currentTarget.checked)}
      />
      <button
        type="button"
        className={styles.title}
        aria-pressed={isSelected}
        title={`Select ${title} and bring it into view${origin ? ` (${origin})` : ''}`}
        onClick={({ ctrlKey, metaKey, shiftKey }) => onSelect(ctrlKey || metaKey || shiftKey)}
      >
        {title}
      </button>
      {origin && <small>{originLabel(origin)}</small>}
    </div>
  )
}
