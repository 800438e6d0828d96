/** What the cards of holes and of practice holes are made of. */
import type { ReactNode } from 'react'
import type { HoleElementKind } from '../../../course/sources/golf/hole-element-move'
import type { LayoutHole } from '../../../server/types/directory-course'
import { classNames } from '../../kit/class-names'
import { onFirstClick, onRemoveClick } from '../../kit/second-click'
import styles from './hole-card.module.css'
import { slopeText, slopeTone } from './pin-choices'
import type { Placing } from './placing'
import type { HeightmapSlope } from './use-heightmap-slope'
import type { LayoutActions } from './use-layout-editing'

export type CardBodyProps = {
  hole: LayoutHole
  /** On this hole, as is what is being placed. */
  selectedKey: string | null
  placing: Placing | null
  slope: HeightmapSlope
  actions: LayoutActions
}

export type CardProps = CardBodyProps & {
  active: boolean
  expanded: boolean
  onToggle(holeNumber: number): void
}

type CardFrameProps = Pick<CardProps, 'hole' | 'active' | 'expanded' | 'onToggle' | 'actions'> & {
  name: string
  title: string
  handle?: ReactNode
  badges: ReactNode
  children: ReactNode
}

export function CardFrame(props: CardFrameProps) {
  const { hole, active, expanded, onToggle, actions, name, title, handle, badges, children } = props
  return (
    <section className={styles.card} aria-label={name} data-active={active || undefined}>
      <header className={styles.head}>
        {handle}
        <button
          type="button"
          className={styles.fold}
          aria-expanded={expanded}
          aria-label={`${expanded ? 'Fold' : 'Unfold'} ${name}`}
          title={expanded ? 'Fold this card' : 'Unfold this card'}
          onClick={() => onToggle(hole.holeNumber)}
        >
          <svg
            viewBox="0 0 16 16"
            width="14"
            height="14"
            fill="none"
            stroke="currentColor"
            aria-hidden
          >
            <path d="M6 3.5L10.5 8 6 12.5" strokeWidth="1.8" strokeLinecap="round" />
          </svg>
        </button>
        <button
          type="button"
          className={styles.name}
          title={title}
          onClick={() => {
            actions.selectHole(hole.holeNumber)
            if (!expanded) onToggle(hole.holeNumber)
          }}
        >
          <strong>{name}</strong>
          {badges}
        </button>
      </header>
      {expanded && (
        <div
          className={styles.body}
          onClickCapture={active ? undefined : () => actions.selectHole(hole.holeNumber)}
        >
          {children}
        </div>
      )}
    </section>
  )
}

type ElementRowProps = {
  selected: boolean
  title: string
  onSelect(): void
  removeTitle: string
  removeLabel?: string
  onRemove(): void
  /** The mark and the words of the button. */
  children: ReactNode
  /** Further controls, under the row. */
  below?: ReactNode
}

export function ElementRow(props: ElementRowProps) {
  const { selected, title, onSelect, removeTitle, removeLabel = removeTitle, onRemove } = props
  return (
    <div className={styles.element} data-selected={selected || undefined}>
      <div className={styles.elementRow}>
        <button
          type="button"
          className={styles.select}
          aria-pressed={selected}
          title={title}
          onClick={onSelect}
        >
          {props.children}
        </button>
        <button
          type="button"
          className={styles.remove}
          aria-label={removeLabel}
          title={removeTitle}
          onClick={onRemoveClick(onRemove)}
        >
          ×
        </button>
      </div>
      {props.below}
    </div>
  )
}

type AddButtonProps = {
  type: HoleElementKind
  label?: string | null
  hole: LayoutHole
  placing: Placing | null
  actions: LayoutActions
  title?: string
  name?: string
  wide?: boolean
  children?: ReactNode
}

/** The next press on the map puts the element there. */
export function AddButton(props: AddButtonProps) {
  const { type, label = null, hole, placing, actions, title, name, wide, children } = props
  const isPlacing = placing?.type === type && placing.label === label
  return (
    <button
      type="button"
      className={classNames(styles.add, wide && styles.wide)}
      aria-pressed={isPlacing}
      aria-label={name}
      title={title}
      onClick={onFirstClick(() =>
        actions.requestPlacing({ holeNumber: hole.holeNumber, type, label }),
      )}
    >
      {children ?? '+ Add'}
    </button>
  )
}

export const Slope = ({ degrees, title }: { degrees: number; title?: string }) => (
  <span className={styles.slope} data-tone={slopeTone(degrees)} title={title}>
    {slopeText(degrees)}
  </span>
)

export const Dot = ({ colour }: { colour: string }) => (
  <span className={styles.dot} style={{ background: colour }} aria-hidden="true" />
)

export const PinIcon = ({ colour }: { colour: string }) => (
  <svg viewBox="0 0 16 16" width="16" height="16" aria-hidden="true">
    <path d="M5 15V1.5" stroke="var(--text-muted)" strokeWidth="1.4" strokeLinecap="round" />
    <path d="M5 1.5l8 3-8 3z" fill={colour} stroke="var(--strong-border)" strokeWidth="0.7" />
  </svg>
)

export const AimIcon = () => (
  <svg viewBox="0 0 16 16" width="16" height="16" fill="none" stroke="currentColor" aria-hidden>
    <circle cx="8" cy="8" r="5" strokeWidth="1.4" />
    <path d="M8 1v4M8 11v4M1 8h4M11 8h4" strokeWidth="1.4" strokeLinecap="round" />
  </svg>
)
