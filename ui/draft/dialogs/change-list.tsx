import { memo, useState } from 'react'
import { countNoun } from '../../../course/basics/word-forms'
import {
  type ChangeGroup,
  type ChangeItem,
  type ChangeRow,
  countItems,
  type ShapeSelection,
} from '../../../course/draft/list/change-list'
import { onFirstClick } from '../../kit/second-click'
import { toggled } from '../../kit/toggled'
import styles from './change-list.module.css'

/** What the buttons say that take changes back. */
export type TakeBackWords = {
  group(label: string, count: number): string
  row(title: string, count: number): string
  item(text: string): string
}

type Shared<Item extends ChangeItem> = {
  isTakeable(item: Item): boolean
  onTakeBack(items: readonly Item[]): void
  words: TakeBackWords
  /** No change can be taken back now. */
  busy?: boolean
  onSelect?: (selection: ShapeSelection) => void
}

type GroupProps<Item extends ChangeItem> = Shared<Item> & {
  group: ChangeGroup<Item>
  isOpen: boolean
  onToggle(groupId: string): void
  /** How many rows are drawn. */
  rowLimit?: number
}

/** Groups are open until they are folded. */
export function useFoldState() {
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  return {
    isOpen: (groupId: string) => !folded.has(groupId),
    toggle: (groupId: string) => setFolded(before => toggled(before, groupId)),
  }
}

export function ChangeListGroup<Item extends ChangeItem>(props: GroupProps<Item>) {
  const { group, isOpen, onToggle, rowLimit, ...shared } = props
  const { id, label, rows } = group
  const items = rows.flatMap(row => row.items)
  const takeable = items.filter(shared.isTakeable)
  return (
    <section aria-label={label} className={styles.group}>
      <div className={styles.head}>
        <button
          type="button"
          className={styles.fold}
          aria-expanded={isOpen}
          title={isOpen ? `Fold the changes in ${label} away` : `Show the changes in ${label}`}
          onClick={() => onToggle(id)}
        >
          <span aria-hidden="true">{isOpen ? '▾' : '▸'}</span>
          <strong>{label}</strong>
          <small>{countNoun(countItems(items), 'change')}</small>
        </button>
        {takeable.length > 0 && (
          <TakeBack
            level="group"
            label={shared.words.group(label, countItems(takeable))}
            disabled={shared.busy}
            onClick={() => shared.onTakeBack(takeable)}
          />
        )}
      </div>
      {isOpen && (
        <ul aria-label={`${label} changes`} className={styles.rows}>
          {rows.slice(0, rowLimit).map(row => (
            <ChangeListRow key={row.id} row={row} {...shared} />
          ))}
        </ul>
      )}
    </section>
  )
}

function Row<Item extends ChangeItem>(props: Shared<Item> & { row: ChangeRow<Item> }) {
  const { row, isTakeable, onTakeBack, words, busy, onSelect } = props
  const { title, items, select } = row
  const takeable = items.filter(isTakeable)
  return (
    <li className={styles.row}>
      <div className={styles.title}>
        {select && onSelect ? (
          <button
            type="button"
            className={styles.select}
            title={`Select ${title} on the map`}
            onClick={() => onSelect(select)}
          >
            {title}
          </button>
        ) : (
          <span>{title}</span>
        )}
        {items.length > 1 && takeable.length > 0 && (
          <TakeBack
            level="row"
            label={words.row(title, countItems(takeable))}
            disabled={busy}
            onClick={() => onTakeBack(takeable)}
          />
        )}
      </div>
      <ul aria-label={`Changes to ${title}`} className={styles.items}>
        {items.map(item => (
          <li key={item.id}>
            <div>
              {item.text}
              {item.details && (
                <ul aria-label={`What changes: ${item.text}`} className={styles.details}>
                  {item.details.map(detail => (
                    <li key={detail}>{detail}</li>
                  ))}
                </ul>
              )}
            </div>
            {isTakeable(item) && (
              <TakeBack
                level="item"
                label={words.item(item.text)}
                disabled={busy}
                onClick={() => onTakeBack([item])}
              />
            )}
          </li>
        ))}
      </ul>
    </li>
  )
}

/** There may be a thousand. */
export const ChangeListRow = memo(Row) as typeof Row

type TakeBackProps = { level: string; label: string; disabled?: boolean; onClick(): void }

const TakeBack = ({ level, label, disabled, onClick }: TakeBackProps) => (
  <button
    type="button"
    className={styles.takeBack}
    data-take-back={level}
    aria-label={label}
    title={label}
    disabled={disabled}
    onClick={onFirstClick(onClick)}
  >
    ×
  </button>
)
